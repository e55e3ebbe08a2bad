/*
 * Cuts a picture to the shape of its box, and makes a blurred still from a moment of a film. Both
 * decode a bitmap, draw it on an offscreen canvas, close the bitmap and save the canvas under the
 * project path. The crop window is worked out elsewhere; its `fit` decides here between a plain
 * cut and the whole window over a backdrop.
 */
import { filePathOf } from '@/common/media'
import { cropWindow } from '@/making/research'
import { world } from '@/making/world'
import { frameOf } from '@/making/world/frames'
import type { CropOptions, OutsideDeps, OutsideMedia } from '../types'
import { drawBackdrop, fullSize, saveCanvas } from './canvas'

/** Logos and words are kept at this distance, in shares of the frame. */
export const CROP_PAD = 0.03

/**
 * Throws when there is no address, the answer is not ok or decoding gives nothing. The caller owns
 * the bitmap and has to close it.
 */
async function pictureOf({ url }: Pick<OutsideMedia, 'url'>): Promise<ImageBitmap> {
  const answer = url ? await fetch(url) : null
  if (!answer?.ok) throw new Error(`Das Bild ist nicht lesbar (${answer?.status ?? 'ohne Adresse'})`)
  const picture = await world.media.decode(await answer.blob())
  if (!picture) throw new Error('Das Bild ist nicht lesbar')
  return picture
}

/** Cuts a picture to its box; what has to stay and doesn't fit is shown whole over a blurred copy. */
export async function cropPicture(media: OutsideMedia, options: CropOptions): Promise<OutsideMedia> {
  const { aspect, projectPath, marks } = options
  const picture = await pictureOf(media)
  const of: [number, number] = [picture.width, picture.height]
  const { x, y, w, h, fit } = cropWindow(...of, aspect, marks, { ...options, pad: CROP_PAD })
  const isWhole = fit === 'contain'
  // A plain cut keeps the window's own size up to the full one. A whole window gets the smallest
  // canvas of the aspect that holds it: 800x900 at 16/9 gives 1600x900, and the window stands in
  // the middle with 400 px of backdrop on either side.
  const width = Math.min(fullSize(aspect).width, Math.round(isWhole ? Math.max(w, h * aspect) : w))
  const height = Math.round(isWhole ? width / aspect : (width * h) / w)
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  if (isWhole) drawBackdrop(context, picture, { x, y, w, h })
  const scale = isWhole ? Math.min(width / w, height / h) : width / w
  const [across, down] = isWhole ? [w * scale, h * scale] : [width, height]
  context.drawImage(picture, x, y, w, h, (width - across) / 2, (height - down) / 2, across, down)
  // The backdrop and the sharp picture both read the bitmap, so it is closed only after the two
  // are drawn.
  picture.close()
  const saved = await saveCanvas(projectPath, canvas)
  return { ...saved, type: 'image', width, height, window: { x, y, w, h, of }, ...(fit && { fit }) }
}

/** A blurred moment of a film, in the shape of a box. */
export const talkStill: OutsideDeps['talkStill'] = async ({ file, atS, aspect = 1, projectPath }) => {
  const path = filePathOf(file)
  const frame = path ? await frameOf(path, { atS }) : null
  if (!frame) return null
  const picture = await pictureOf({ url: frame.dataUrl })
  // An aspect that is zero or not a number counts as a square.
  const size = fullSize(Number(aspect) || 1)
  const canvas = new OffscreenCanvas(size.width, size.height)
  drawBackdrop(canvas.getContext('2d')!, picture, { x: 0, y: 0, w: picture.width, h: picture.height })
  picture.close()
  const saved = await saveCanvas(projectPath, canvas)
  return { ...saved, type: 'image', ...size, title: 'Standbild aus dem Gespräch' }
}
