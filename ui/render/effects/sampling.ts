import type { Size } from '@/common/geometry'

type Picture = Size & { data: Uint8ClampedArray }

/** The colour between four pixels, as [r, g, b, a]. Beyond the edges the outermost pixels go on. */
export function sampleBilinear(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
): [r: number, g: number, b: number, a: number] {
  const out: [number, number, number, number] = [0, 0, 0, 0]
  sampleInto(out, 0, { data, width, height }, x, y)
  return out
}

/** The same without a new list for each pixel: writes four values from `at` on, or a share of them. */
export function sampleInto(
  to: Uint8ClampedArray | number[],
  at: number,
  { width, height, data }: Picture,
  x: number,
  y: number,
  share = 1,
): void {
  const px = x > 0 ? (x < width - 1 ? x : width - 1) : 0
  const py = y > 0 ? (y < height - 1 ? y : height - 1) : 0
  const left = px | 0
  const top = py | 0
  const fx = px - left
  const fy = py - top
  const a = (top * width + left) * 4
  const b = fx > 0 ? a + 4 : a
  const c = fy > 0 ? a + width * 4 : a
  const d = c + b - a
  const wd = fx * fy * share
  const wb = fx * share - wd
  const wc = fy * share - wd
  const wa = share - wb - wc - wd
  to[at] = data[a]! * wa + data[b]! * wb + data[c]! * wc + data[d]! * wd
  to[at + 1] = data[a + 1]! * wa + data[b + 1]! * wb + data[c + 1]! * wc + data[d + 1]! * wd
  to[at + 2] = data[a + 2]! * wa + data[b + 2]! * wb + data[c + 2]! * wc + data[d + 2]! * wd
  to[at + 3] = data[a + 3]! * wa + data[b + 3]! * wb + data[c + 3]! * wc + data[d + 3]! * wd
}

/** Writes the mean of `count` pixels in a straight line; beyond the edges the outermost pixels go on. */
export function meanAlong(
  to: Uint8ClampedArray | number[],
  at: number,
  { data, width, height }: Picture,
  x: number,
  y: number,
  stepX: number,
  stepY: number,
  count: number,
) {
  const right = width - 1
  const bottom = height - 1
  let r = 0
  let g = 0
  let b = 0
  let a = 0
  // Half a pixel makes rounding a cut.
  let px = x + 0.5
  let py = y + 0.5
  for (let k = 0; k < count; k++) {
    const column = px < 0 ? 0 : px > right ? right : px | 0
    const row = py < 0 ? 0 : py > bottom ? bottom : py | 0
    const i = (row * width + column) * 4
    r += data[i]!
    g += data[i + 1]!
    b += data[i + 2]!
    a += data[i + 3]!
    px += stepX
    py += stepY
  }
  to[at] = r / count
  to[at + 1] = g / count
  to[at + 2] = b / count
  to[at + 3] = a / count
}
