import { clamp, clamp01 } from '@/common/basics'
import { meanColumns, meanRows } from '@/ui/render/effects'

/** How much each pixel is covered, from 0 to 1. */
export interface Coverage {
  width: number
  height: number
  data: Float32Array
}

export const coverageOf = (
  width: number,
  height: number,
  data: Float32Array = new Float32Array(width * height),
): Coverage => ({
  width,
  height,
  data,
})

/** Another value for each pixel's own. */
export const mapped = ({ width, height, data }: Coverage, rule: (value: number, p: number) => number) =>
  coverageOf(width, height, data.map(rule))

export function inverted({ width, height, data }: Coverage): Coverage {
  const next = coverageOf(width, height)
  for (let i = 0; i < data.length; i++) next.data[i] = 1 - data[i]!
  return next
}

/** Room on all sides; a negative margin takes it away again. */
export function withMargin({ width, height, data }: Coverage, margin: number): Coverage {
  if (margin === 0) return { width, height, data }
  const next = coverageOf(width + 2 * margin, height + 2 * margin)
  const cut = Math.max(0, -margin)
  const at = Math.max(0, margin)
  for (let y = cut; y < height - cut; y++) {
    const row = data.subarray(y * width + cut, (y + 1) * width - cut)
    next.data.set(row, (y + margin) * next.width + at)
  }
  return next
}

/** Three boxes one after the other come close to a soft brush, and cost the same at any size. */
function boxRadii(size: number): [number, number, number] {
  const whole = Math.max(0, Math.round(size))
  const third = Math.floor(whole / 3)
  const rest = whole - 3 * third
  return [third + (rest > 0 ? 1 : 0), third + (rest > 1 ? 1 : 0), third]
}

const MOST_KEPT = 2_000_000
const kept: Float32Array[] = []

/** Room for a step in between, with what was left in it: fresh memory costs as much as a blur. */
function roomFor(step: number, length: number): Float32Array {
  if (length > MOST_KEPT) return new Float32Array(length)
  const known = kept[step]
  if (known && known.length >= length) return known.subarray(0, length)
  return (kept[step] = new Float32Array(length))
}

export function blurred(plane: Coverage, size: number, edge = 0): Coverage {
  const radii = boxRadii(size).filter((radius) => radius > 0)
  if (radii.length === 0) return plane
  const margin = Math.max(0, Math.round(size))
  const [width, height] = [plane.width + 2 * margin, plane.height + 2 * margin]
  const data = roomFor(0, width * height).fill(edge)
  const other = roomFor(1, width * height)
  for (let y = 0; y < plane.height; y++)
    data.set(plane.data.subarray(y * plane.width, (y + 1) * plane.width), (y + margin) * width + margin)
  for (const radius of radii) {
    meanRows(data, other, width, radius, edge)
    meanColumns(other, data, width, radius, edge)
  }
  return withMargin({ width, height, data }, -margin)
}

/** The weights with which a blur of a size spreads one pixel, from its middle outwards. */
function tailsOf(size: number): (distance: number) => number {
  let kernel = [1]
  for (const radius of boxRadii(size)) {
    const next = new Array<number>(kernel.length + 2 * radius).fill(0)
    for (const [i, weight] of kernel.entries())
      for (let k = 0; k <= 2 * radius; k++) next[i + k]! += weight / (2 * radius + 1)
    kernel = next
  }
  const middle = (kernel.length - 1) / 2
  const tail = (offset: number) => {
    let sum = 0
    for (let i = Math.max(0, middle + offset); i < kernel.length; i++) sum += kernel[i]!
    return sum
  }
  return (distance) => {
    const whole = Math.floor(distance)
    const low = tail(whole)
    return low + (tail(whole + 1) - low) * (distance - whole)
  }
}

/** Grows what is covered by a radius, with a soft last pixel. */
export function dilated(plane: Coverage, radius: number, edge = 0): Coverage {
  if (!(radius > 0)) return plane
  const reach = Math.max(1, Math.ceil(2 * radius))
  const tail = tailsOf(reach)
  const full = tail(radius)
  const none = tail(radius + 1)
  const { data } = blurred(plane, reach, edge)
  for (let i = 0; i < data.length; i++) {
    const value = data[i]!
    const soft = full > none ? clamp01((value - none) / (full - none)) : value > 0 ? 1 : 0
    data[i] = Math.max(plane.data[i]!, soft)
  }
  return coverageOf(plane.width, plane.height, data)
}

export const eroded = (plane: Coverage, radius: number): Coverage =>
  radius > 0 ? inverted(dilated(inverted(plane), radius, 1)) : plane

export function shifted(plane: Coverage, dx: number, dy: number, edge = 0): Coverage {
  if (dx === 0 && dy === 0) return plane
  const { width, height, data } = plane
  const next = coverageOf(width, height)
  const [ix, iy] = [Math.floor(dx), Math.floor(dy)]
  const [fx, fy] = [dx - ix, dy - iy]
  /** A row moved sideways, with one pixel more on its left. */
  const readRow = (y: number, row: Float32Array) => {
    row.fill(edge)
    const left = clamp(-ix - 1, 0, width)
    const right = clamp(width - ix, left, width)
    if (y >= 0 && y < height && right > left)
      row.set(data.subarray(y * width + left, y * width + right), left + ix + 1)
    return row
  }
  let above: Float32Array = readRow(-iy - 1, new Float32Array(width + 1))
  let own: Float32Array = new Float32Array(width + 1)
  for (let y = 0; y < height; y++) {
    readRow(y - iy, own)
    for (let x = 0, p = y * width; x < width; x++, p++) {
      const near = own[x + 1]! * (1 - fx) + own[x]! * fx
      const far = fy === 0 ? 0 : above[x + 1]! * (1 - fx) + above[x]! * fx
      next.data[p] = near * (1 - fy) + far * fy
    }
    const last = above
    above = own
    own = last
  }
  return next
}

/** Grows and softens: more of the one is less of the other. */
export function spread(plane: Coverage, size: number, percent: number, edge = 0): Coverage {
  const hard = clamp01(percent / 100)
  return blurred(dilated(plane, size * hard, edge), size * (1 - hard), edge)
}

/** Works with room around a plane, so that nothing falls off its edge. */
export function padded(plane: Coverage, margin: number, work: (plane: Coverage) => Coverage): Coverage {
  const room = Math.max(0, Math.ceil(margin))
  return withMargin(work(withMargin(plane, room)), -room)
}
