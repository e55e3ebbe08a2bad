import { clamp } from '@/common/basics'

/** The colour between four pixels, as [r, g, b, a]. Beyond the edges the outermost pixels go on. */
export function sampleBilinear(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
): [r: number, g: number, b: number, a: number] {
  const out: [number, number, number, number] = [0, 0, 0, 0]
  sampleInto(out, 0, data, width, height, x, y)
  return out
}

/** The same without a new list for each pixel: writes four values from `at` on. */
export function sampleInto(
  out: Uint8ClampedArray | number[],
  at: number,
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
): void {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const fx = x - left
  const fy = y - top
  const x0 = clamp(left, 0, width - 1)
  const x1 = clamp(left + 1, 0, width - 1)
  const row0 = clamp(top, 0, height - 1) * width
  const row1 = clamp(top + 1, 0, height - 1) * width
  const a = (row0 + x0) * 4
  const b = (row0 + x1) * 4
  const c = (row1 + x0) * 4
  const d = (row1 + x1) * 4
  const wa = (1 - fx) * (1 - fy)
  const wb = fx * (1 - fy)
  const wc = (1 - fx) * fy
  const wd = fx * fy
  for (let k = 0; k < 4; k++)
    out[at + k] = data[a + k]! * wa + data[b + k]! * wb + data[c + k]! * wc + data[d + k]! * wd
}
