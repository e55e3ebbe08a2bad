import { copyPixels } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

const CHANNELS: Record<string, number[]> = { rgb: [0, 1, 2], red: [0], green: [1], blue: [2], alpha: [3] }

const PASSES: Record<string, ('min' | 'max')[]> = {
  min: ['min'],
  max: ['max'],
  'min-then-max': ['min', 'max'],
  'max-then-min': ['max', 'min'],
}

/**
 * Leaves in each place the outermost of the next `width` values. The stretch that a value stands for doubles from
 * pass to pass, so that wide stretches cost little more than narrow ones.
 */
function spread(line: Uint8Array, width: number, pick: (a: number, b: number) => number) {
  let covered = 1
  const widen = (step: number) => {
    for (let i = 0; i + step < line.length; i++) line[i] = pick(line[i]!, line[i + step]!)
  }
  for (; covered * 2 <= width; covered *= 2) widen(covered)
  if (covered < width) widen(width - covered)
}

/**
 * Lets light or dark spots grow: each pixel takes the outermost value in a square around it. On a smaller copy of
 * the picture that square ends between two pixels.
 */
export const applyMinimax: EffectOf<'minimax'> = (image, { operation, radius, channel }) => {
  const reach = Math.floor(radius)
  const share = radius - reach
  const inner = grown(image, operation, reach, channel)
  if (share < 0.01) return inner
  const outer = grown(image, operation, reach + 1, channel)
  const out = copyPixels(inner)
  for (let i = 0; i < out.data.length; i++)
    out.data[i] = inner.data[i]! * (1 - share) + outer.data[i]! * share
  return out
}

function grown(image: Pixels, operation: string, reach: number, channel: string): Pixels {
  if (reach < 1) return image
  const { width, height } = image
  const out = copyPixels(image)
  const directions = [
    { length: width, lines: height, step: 4, stride: width * 4 },
    { length: height, lines: width, step: width * 4, stride: 4 },
  ]
  for (const pass of PASSES[operation] ?? ['max'])
    for (const { length, lines, step, stride } of directions) {
      const line = new Uint8Array(length + 2 * reach)
      for (const c of CHANNELS[channel] ?? CHANNELS.rgb!)
        for (let start = c, n = 0; n < lines; n++, start += stride) {
          for (let i = 0; i < length; i++) line[i + reach] = out.data[start + i * step]!
          line.fill(line[reach]!, 0, reach)
          line.fill(line[reach + length - 1]!, reach + length)
          spread(line, 2 * reach + 1, pass === 'min' ? Math.min : Math.max)
          for (let i = 0; i < length; i++) out.data[start + i * step] = line[i]!
        }
    }
  return out
}
