import { extentOf } from '@/common/basics'
import type { Ground } from './ground'

/** Pixels around a gap that a piece from elsewhere has to match. */
const RIM = 5
/** Rounds in which the colours of the rim spread into the gap. */
const ROUNDS = 400
/** Of each step towards the mean of its neighbours; more than 1 gets there sooner. */
const HASTE = 1.9

/** A piece whose rim is further away from the gap's, in colour codes, is seen as something else. */
const STRANGE = 40

/** Closes what nobody has seen with a piece from beside it, in the light of the gap's own rim; evenly where none fits. */
export function heal(ground: Ground) {
  const { width, height, colours } = ground
  const gap: number[] = []
  for (let pixel = 0; pixel < width * height; pixel++) if (ground.isGap(pixel)) gap.push(pixel)
  if (!gap.length) return
  const rim = rimOf(gap, ground)
  const shift = bestShift(gap, rim, ground)
  const backwards = gap.toReversed()
  const counts = (pixel: number) => ground.isKnown(pixel) || ground.isGap(pixel)
  const neighbours = gap.map((pixel) => {
    const column = pixel % width
    return [column > 0 && pixel - 1, column < width - 1 && pixel + 1, pixel - width, pixel + width].filter(
      (other): other is number => other !== false && other >= 0 && other < width * height && counts(other),
    )
  })
  const around = new Map(gap.map((pixel, i) => [pixel, neighbours[i]!]))
  const elsewhere = (pixel: number, c: number) => (shift ? colours[3 * (pixel + shift) + c]! : 0)

  // What the piece lacks is known at the rim, and runs evenly from there through the gap.
  for (let c = 0; c < 3; c++) {
    const lacks = new Float32Array(width * height)
    let mean = 0
    for (const pixel of rim) mean += lacks[pixel] = colours[3 * pixel + c]! - elsewhere(pixel, c)
    mean /= rim.length || 1
    for (const pixel of gap) lacks[pixel] = mean
    for (let round = 0; round < ROUNDS; round++)
      for (const pixel of round % 2 ? backwards : gap) {
        const near = around.get(pixel)!
        let sum = 0
        for (const other of near) sum += lacks[other]!
        if (near.length) lacks[pixel]! += HASTE * (sum / near.length - lacks[pixel]!)
      }
    const filled = gap.map((pixel) => elsewhere(pixel, c) + lacks[pixel]!)
    for (const [i, pixel] of gap.entries()) colours[3 * pixel + c] = Math.min(255, Math.max(0, filled[i]!))
  }
}

function rimOf(gap: readonly number[], { width, height, isKnown }: Ground): number[] {
  const rim = new Set<number>()
  for (const pixel of gap) {
    const [column, row] = [pixel % width, Math.floor(pixel / width)]
    if (![-1, 1, -width, width].some((step) => isKnown(pixel + step))) continue
    for (let dy = -RIM; dy <= RIM; dy++)
      for (let dx = -RIM; dx <= RIM; dx++) {
        const [x, y] = [column + dx, row + dy]
        if (x >= 0 && y >= 0 && x < width && y < height && isKnown(y * width + x)) rim.add(y * width + x)
      }
  }
  return [...rim]
}

/** How much colours change within a few pixels: those of grass much, those of cloth little. */
function roughnessOf(rim: readonly number[], { width, colours, isKnown }: Ground): number {
  let [squares, count] = [0, 0]
  for (const pixel of rim)
    for (const next of [pixel + RIM, pixel + RIM * width])
      if (isKnown(next))
        for (let c = 0; c < 3; c++, count++)
          squares += (colours[3 * pixel + c]! - colours[3 * next + c]!) ** 2
  return Math.sqrt(squares / (count || 1))
}

/** Where from the gap the piece lies whose surroundings look most like the gap's own; 0 without any that fits. */
function bestShift(gap: readonly number[], rim: readonly number[], ground: Ground): number {
  const { width, height, colours, isKnown } = ground
  const all = [...gap, ...rim]
  const [left, right] = extentOf(all.map((pixel) => pixel % width))
  const [top, bottom] = extentOf(all.map((pixel) => Math.floor(pixel / width)))
  const sparse = rim.filter((_, i) => i % Math.ceil(rim.length / 600) === 0)
  const fewer = all.filter((_, i) => i % Math.ceil(all.length / 1500) === 0)
  const stepX = Math.max(2, Math.round(width / 60))
  const stepY = Math.max(2, Math.round(height / 60))
  let best = { shift: 0, miss: Number.POSITIVE_INFINITY }
  for (let dy = -top; dy < height - bottom; dy += stepY)
    for (let dx = -left; dx < width - right; dx += stepX) {
      const shift = dy * width + dx
      if (!shift || fewer.some((pixel) => !isKnown(pixel + shift))) continue
      let miss = 0
      for (let c = 0; c < 3; c++) {
        let [sum, squares] = [0, 0]
        for (const pixel of sparse) {
          const lack = colours[3 * pixel + c]! - colours[3 * (pixel + shift) + c]!
          sum += lack
          squares += lack * lack
        }
        // Another light is mended; another pattern is not.
        miss += squares - (0.8 * sum * sum) / sparse.length
      }
      if (miss < best.miss) best = { shift, miss }
    }
  const away = Math.sqrt(best.miss / (3 * sparse.length))
  return away > Math.max(STRANGE, 1.5 * roughnessOf(rim, ground)) ? 0 : best.shift
}
