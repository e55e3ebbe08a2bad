/*
 * Takes one frame of a local film, blurs it over a canvas of the wanted aspect and saves that as
 * an image; without a file path or a frame the answer is null.
 */
import { filePathOf } from '@/common/media'
import { frameOf } from '@/making/world/frames'
import type { OutsideDeps } from '../types'
import { drawBackdrop, fullSize, saveCanvas } from './canvas'
import { pictureOf } from './picture'

/** A blurred moment of a film, in the shape of a box. */
export const talkStill: OutsideDeps['talkStill'] = async ({ file, atS, aspect = 1, projectPath }) => {
  const path = filePathOf(file)
  const frame = path ? await frameOf(path, { atS }) : null
  if (!frame) return null
  const picture = await pictureOf({ url: frame.dataUrl })
  const size = fullSize(Number(aspect) || 1)
  const canvas = new OffscreenCanvas(size.width, size.height)
  // The whole frame is the source, so no crop window has to be found first.
  drawBackdrop(canvas.getContext('2d')!, picture, { x: 0, y: 0, w: picture.width, h: picture.height })
  picture.close()
  const saved = await saveCanvas(projectPath, canvas)
  return { ...saved, type: 'image', ...size, title: 'Standbild aus dem Gespräch' }
}
