import { clamp01 } from '@/common/basics'

/** How much each pixel is covered, from 0 to 1. */
export interface Coverage {
  width: number
  height: number
  data: Float32Array
}

export const coverageOf = (
  width: number,
  height: number,
  data = new Float32Array(width * height),
): Coverage => ({
  width,
  height,
  data,
})

export const mapCoverage = (plane: Coverage, change: (value: number) => number): Coverage =>
  coverageOf(plane.width, plane.height, plane.data.map(change))

export const inverted = (plane: Coverage) => mapCoverage(plane, (value) => 1 - value)

/** Room on all sides; a negative margin takes it away again. */
export function withMargin({ width, height, data }: Coverage, margin: number, edge = 0): Coverage {
  if (margin === 0) return { width, height, data }
  const next = coverageOf(width + 2 * margin, height + 2 * margin)
  if (edge !== 0) next.data.fill(edge)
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

/** One line, read with `step` between its pixels. */
function blurLine(
  from: Float32Array,
  to: Float32Array,
  start: number,
  step: number,
  length: number,
  radius: number,
  edge: number,
) {
  const at = (i: number) => (i >= 0 && i < length ? from[start + i * step]! : edge)
  const size = 2 * radius + 1
  let sum = 0
  for (let i = -radius; i <= radius; i++) sum += at(i)
  for (let i = 0; i < length; i++) {
    to[start + i * step] = sum / size
    sum += at(i + radius + 1) - at(i - radius)
  }
}

export function blurred(plane: Coverage, size: number, edge = 0): Coverage {
  const radii = boxRadii(size).filter((radius) => radius > 0)
  if (radii.length === 0) return plane
  const margin = Math.max(0, Math.round(size))
  const padded = withMargin(plane, margin, edge)
  const { width, height } = padded
  const { data } = padded
  const other = new Float32Array(data.length)
  for (const radius of radii) {
    for (let y = 0; y < height; y++) blurLine(data, other, y * width, 1, width, radius, edge)
    for (let x = 0; x < width; x++) blurLine(other, data, x, width, height, radius, edge)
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
  const grown = plane.data.map((value, i) => {
    const soft = full > none ? clamp01((data[i]! - none) / (full - none)) : data[i]! > 0 ? 1 : 0
    return Math.max(value, soft)
  })
  return coverageOf(plane.width, plane.height, grown)
}

export const eroded = (plane: Coverage, radius: number): Coverage =>
  radius > 0 ? inverted(dilated(inverted(plane), radius, 1)) : plane

export function shifted(plane: Coverage, dx: number, dy: number, edge = 0): Coverage {
  if (dx === 0 && dy === 0) return plane
  const { width, height, data } = plane
  const next = coverageOf(width, height)
  const [ix, iy] = [Math.floor(dx), Math.floor(dy)]
  const [fx, fy] = [dx - ix, dy - iy]
  const at = (x: number, y: number) =>
    x >= 0 && x < width && y >= 0 && y < height ? data[y * width + x]! : edge
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const [sx, sy] = [x - ix, y - iy]
      const near = at(sx, sy) * (1 - fx) + at(sx - 1, sy) * fx
      const far = fy === 0 ? 0 : at(sx, sy - 1) * (1 - fx) + at(sx - 1, sy - 1) * fx
      next.data[y * width + x] = near * (1 - fy) + far * fy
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
