/*
 * Blurs by sliding a sum along each row and then along each column of the result, which makes a
 * square mean at a cost that does not grow with the radius. Repeating this brings the box closer
 * to a soft bell shape.
 */
import { clamp } from '@/common/basics'
import { newPixels } from '../../pixels'
import type { Pixels } from '../../types'

/** The mean of each pixel with those up to `radius` before and after it in its row or column. */
function blurLines({ width, height, data }: Pixels, radius: number, isVertical: boolean): Pixels {
  const out = newPixels(width, height)
  const to = out.data
  const [length, lines, step, stride] = isVertical
    ? [height, width, width * 4, 4]
    : [width, height, 4, width * 4]
  const share = 1 / (2 * radius + 1)
  const last = (length - 1) * step
  for (let n = 0; n < lines; n++) {
    const start = n * stride
    let r = 0
    let g = 0
    let b = 0
    let a = 0
    // Gathers the window of the first pixel except its last member, which the loop below adds as
    // the entering one. Places before the start count as the first pixel.
    for (let k = -radius; k < radius; k++) {
      const i = start + clamp(k * step, 0, last)
      r += data[i]!
      g += data[i + 1]!
      b += data[i + 2]!
      a += data[i + 3]!
    }
    for (let at = 0; at <= last; at += step) {
      const entering = start + Math.min(at + radius * step, last)
      r += data[entering]!
      g += data[entering + 1]!
      b += data[entering + 2]!
      a += data[entering + 3]!
      const i = start + at
      to[i] = r * share
      to[i + 1] = g * share
      to[i + 2] = b * share
      to[i + 3] = a * share
      // Taken off after writing, ready for the next pixel. It must be clamped just as the entering
      // one, or the sum would drift along the line.
      const leaving = start + Math.max(at - radius * step, 0)
      r -= data[leaving]!
      g -= data[leaving + 1]!
      b -= data[leaving + 2]!
      a -= data[leaving + 3]!
    }
  }
  return out
}

function boxBlur(image: Pixels, radius: number, iterations: number): Pixels {
  // A radius of 0.4 rounds to 0 and hands back the very picture that came in, not a copy.
  const reach = Math.round(Math.max(0, radius))
  if (reach === 0) return image
  let blurred = image
  for (let n = 0; n < iterations; n++) blurred = blurLines(blurLines(blurred, reach, false), reach, true)
  return blurred
}

export const applyBlur = (image: Pixels, { radius }: { radius: number }) => boxBlur(image, radius, 1)

export const applyFastBoxBlur = (
  image: Pixels,
  { radius, iterations }: { radius: number; iterations: number },
) => boxBlur(image, radius, clamp(iterations, 1, 5))
