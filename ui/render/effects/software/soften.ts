import { type ClipPicture, surface } from '../picture'

/** What shrinking to a part and enlarging again blurs by itself, as a variance in pixels. */
const ownVariance = (part: number) => (part === 1 ? 0 : (part ** 2 - 1) / 12 + part ** 2 / 6)

/** A wide blur leaves nothing fine, so it is drawn on a smaller copy. */
const partFor = (variance: number) => [4, 2].find((part) => variance > ownVariance(part) + part ** 2) ?? 1

/**
 * Draws a picture blurred, and moved if asked, onto a canvas of the same size. Its outermost colours go on beyond its
 * edges.
 */
export function drawSoftened(
  onto: OffscreenCanvasRenderingContext2D,
  source: ClipPicture,
  variance: number,
  { x, y } = { x: 0, y: 0 },
) {
  const { width, height } = onto.canvas
  const part = partFor(variance)
  const deviation = Math.sqrt(Math.max(variance - ownVariance(part), 0)) / part
  const w = Math.ceil(width / part)
  const h = Math.ceil(height / part)
  const margin = Math.ceil(deviation * 3 + Math.max(Math.abs(x), Math.abs(y)) / part) + 1

  const small = surface('small', w + 2 * margin, h + 2 * margin)
  small.imageSmoothingQuality = 'medium'
  small.drawImage(source, margin, margin, w, h)
  const { canvas } = small
  small.drawImage(canvas, margin, margin, 1, h, 0, margin, margin, h)
  small.drawImage(canvas, margin + w - 1, margin, 1, h, margin + w, margin, margin, h)
  small.drawImage(canvas, 0, margin, canvas.width, 1, 0, 0, canvas.width, margin)
  small.drawImage(canvas, 0, margin + h - 1, canvas.width, 1, 0, margin + h, canvas.width, margin)

  const soft = surface('soft', canvas.width, canvas.height)
  soft.filter = `blur(${deviation}px)`
  soft.drawImage(canvas, 0, 0)
  soft.filter = 'none'
  onto.drawImage(soft.canvas, margin - (x * w) / width, margin - (y * h) / height, w, h, 0, 0, width, height)
}
