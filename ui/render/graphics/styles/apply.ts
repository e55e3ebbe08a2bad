/*
 * Paints layer styles on a canvas in place, touching as little of it as it can. One read of the
 * whole canvas finds the part that shows something; that part, widened by the styles' padding, is
 * what applyLayerStyles works on, with the box moved into its coordinates. A canvas that shows
 * nothing stays as it is.
 */
import type { Bounds } from '@/common/geometry'
import type { AppliedStyle } from '@/common/graphics'
import { context2d, type DrawCanvas } from '../canvas'
import { applyLayerStyles } from './painters'
import { stylePadding } from './reach'

/** The pixels that show something; none when nothing does. */
function coveredPart({ data, width, height }: ImageData): Bounds | null {
  const pixels = new Uint32Array(data.buffer)
  const isEmpty = (from: number, to: number, step: number) => {
    for (let p = from; p < to; p += step) if (pixels[p] !== 0) return false
    return true
  }
  let [y0, y1] = [0, height]
  while (y0 < y1 && isEmpty(y0 * width, (y0 + 1) * width, 1)) y0++
  if (y0 === y1) return null
  // A row with a pixel is known to exist by now, so this loop and the two below stop there at the
  // latest and need no bounds check.
  while (isEmpty((y1 - 1) * width, y1 * width, 1)) y1--
  let [x0, x1] = [0, width]
  while (isEmpty(y0 * width + x0, y1 * width, width)) x0++
  while (isEmpty(y0 * width + x1 - 1, y1 * width, width)) x1--
  return { x0, y0, x1, y1 }
}

/** Scattered pixels are counted from the corner, which must stay where it is. */
const scatters = ({ params }: AppliedStyle) => /dissolve/i.test(String(params.blendMode))

export function applyLayerStylesToCanvas(
  canvas: DrawCanvas,
  styles: readonly AppliedStyle[],
  scale: number,
  box: Bounds,
): void {
  const { width, height } = canvas
  if (styles.length === 0 || width === 0 || height === 0) return
  const context = context2d(canvas)
  let image = context.getImageData(0, 0, width, height)
  const covered = coveredPart(image)
  if (!covered) return
  // Letters that fly in from afar leave most of their layer's room empty.
  const room = Math.ceil(stylePadding(styles, scale)) + 1
  const [x, y] = styles.some(scatters)
    ? [0, 0]
    : [Math.max(0, covered.x0 - room), Math.max(0, covered.y0 - room)]
  // With a width of 100, columns 40 to 60 covered and a room of 5, x is 35 and w is 65 - 35 = 30.
  const [w, h] = [Math.min(width, covered.x1 + room) - x, Math.min(height, covered.y1 + room) - y]
  // When nothing is cut off, x and y are 0 and the first read serves as it is.
  if (w < width || h < height) image = context.getImageData(x, y, w, h)
  const own = { x0: box.x0 - x, y0: box.y0 - y, x1: box.x1 - x, y1: box.y1 - y }
  applyLayerStyles(image.data, w, h, styles, scale, own)
  context.putImageData(image, x, y)
}
