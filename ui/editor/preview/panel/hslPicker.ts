import { actionWith } from '@/common/editing'
import { planEffectParams } from '@/common/editing/effects'
import { isInClip, type TimelineClip } from '@/common/project'
import { loadImage } from '@/ui/pictures'
import { type ClipPicture, readPixels, rgbBytesToHsl } from '@/ui/render/effects'
import { isDrawable, sizeOfPicture } from '../layers/effectFrame'
import { capturePreviewFrame } from '../ram'
import type { PictureElement } from './previewScope'

export interface Hsl {
  /** Degrees. */
  h: number
  /** Percent. */
  s: number
  l: number
}

export function hslOf([red, green, blue]: Uint8ClampedArray): Hsl {
  const [h, s, l] = rgbBytesToHsl(red!, green!, blue!)
  return { h: h * 360, s: s * 100, l: l * 100 }
}

/** Has clips find a colour; movements stay in those where the playhead isn't. */
export function planPicked(clips: TimelineClip[], { h, s, l }: Hsl, now: { time: number; fps: number }) {
  const [centerHue, centerSat, centerLum] = [h, s, l].map(Math.round)
  return clips.flatMap((clip) => {
    const there = isInClip(clip, { time: now.time - clip.start }) ? now : undefined
    return [
      actionWith('SAMPLE_HSL_QUALIFIER_COLOR', { clipId: clip.id, h, s, l }),
      ...planEffectParams(clip, 'hslSecondary', { centerHue, centerSat, centerLum }, there),
    ]
  })
}

/** The pixel of a clip's own picture under a point of the canvas, however the clip is moved, scaled and turned. */
function pixelUnder(picture: PictureElement, x: number, y: number): [number, number] | null {
  const canvas = picture.closest<HTMLElement>('[data-preview-container]')
  if (!canvas) return null
  const { offsetWidth: width, offsetHeight: height } = picture
  // All that turns and scales it on its way to the canvas; its middle is where the screen shows it.
  let turn = new DOMMatrix()
  for (let box: HTMLElement | null = picture; box && box !== canvas; box = box.parentElement) {
    const { transform } = getComputedStyle(box)
    if (transform !== 'none') turn = new DOMMatrix(transform).multiply(turn)
  }
  const [seen, frame] = [picture, canvas].map((box) => box.getBoundingClientRect()) as [DOMRect, DOMRect]
  const zoom = canvas.offsetWidth / frame.width
  const middle = {
    x: (seen.left + seen.width / 2 - frame.left) * zoom,
    y: (seen.top + seen.height / 2 - frame.top) * zoom,
  }
  const place = new DOMMatrix([turn.a, turn.b, turn.c, turn.d, 0, 0]).inverse()
  const inside = place.transformPoint({ x: x - middle.x, y: y - middle.y })
  const [pixelsWide, pixelsHigh] = sizeOfPicture(picture)
  const scales = [width / pixelsWide, height / pixelsHigh]
  const { objectFit, objectPosition } = getComputedStyle(picture)
  const covers = objectFit === 'cover'
  const scale = covers ? Math.max(...scales) : Math.min(...scales)
  const [right = 50, down = 50] = covers ? objectPosition.split(' ').map(Number.parseFloat) : []
  const beside = (pixels: number, length: number, percent: number) =>
    (pixels - length / scale) * (percent / 100 - 0.5)
  const at: [number, number] = [
    Math.floor(inside.x / scale + pixelsWide / 2 + beside(pixelsWide, width, right)),
    Math.floor(inside.y / scale + pixelsHigh / 2 + beside(pixelsHigh, height, down)),
  ]
  return at[0] >= 0 && at[1] >= 0 && at[0] < pixelsWide && at[1] < pixelsHigh ? at : null
}

/** The colour of a clip where the user points, in canvas pixels and after `grade`; null beside the clip. */
export function colourAt(
  picture: PictureElement | undefined,
  x: number,
  y: number,
  grade: (pixel: OffscreenCanvas) => ClipPicture,
): Hsl | null {
  if (!isDrawable(picture)) return null
  const pixel = pixelUnder(picture, x, y)
  if (!pixel) return null
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(picture, ...pixel, 1, 1, 0, 0, 1, 1)
  return hslOf(readPixels(grade(context.canvas), 1, 1).data)
}

/** The colour that is seen at a place of the frame, in shares of it; null when the picture can't be taken. */
export async function colourSeenAt(x: number, y: number): Promise<Hsl | null> {
  const address = await capturePreviewFrame()
  const image = address && (await loadImage(address))
  if (!image) return null
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  const [left, top] = [Math.floor(x * image.naturalWidth), Math.floor(y * image.naturalHeight)]
  context.drawImage(image, left, top, 1, 1, 0, 0, 1, 1)
  return hslOf(context.getImageData(0, 0, 1, 1).data)
}
