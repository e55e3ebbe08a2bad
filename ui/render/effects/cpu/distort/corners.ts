import type { ParamsOf } from '@/common/effects'
import { newPixels, smoothstep } from '../../pixels'
import type { CpuFrame, EffectOf, Pixels } from '../../types'
import { warp } from './warp'

const CORNERS = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const
/** Of each corner, in percent of the picture. */
type Places = readonly [number, number, number, number]

const placesOf = (corners: ParamsOf<'bezier-warp'>, axis: 'X' | 'Y') =>
  CORNERS.map((name) => corners[`${name}${axis}`]) as unknown as Places

/** What a place between four others has of their values. */
const mixed = (at: Places, u: number, v: number) =>
  (1 - u) * (1 - v) * at[0] + u * (1 - v) * at[1] + (1 - u) * v * at[2] + u * v * at[3]

function stretchBetween(image: Pixels, xs: Places, ys: Places): Pixels {
  const { width, height } = image
  return warp(image, (spot) => {
    const u = spot.x / width
    const v = spot.y / height
    spot.x = (mixed(xs, u, v) * width) / 100
    spot.y = (mixed(ys, u, v) * height) / 100
  })
}

/** Stretches the part of the picture between four points over all of it. */
export const applyBezierWarp: EffectOf<'bezier-warp'> = (image, corners) =>
  stretchBetween(image, placesOf(corners, 'X'), placesOf(corners, 'Y'))

export const applyCCPowerPin: EffectOf<'power-pin'> = (image, corners) =>
  stretchBetween(
    image,
    [corners.topLeftX, corners.topRightX, corners.botLeftX, corners.botRightX],
    [corners.topLeftY, corners.topRightY, corners.botLeftY, corners.botRightY],
  )

/** Puts the picture's corners where they are wanted and keeps its lines straight, as on a wall seen from the side. */
export const applyCornerPin: EffectOf<'corner-pin'> = (image, corners) => {
  const { width, height } = image
  const [x0, x1, x3, x2] = placesOf(corners, 'X').map(
    (percent) => (percent / 100) * width,
  ) as unknown as Places
  const [y0, y1, y3, y2] = placesOf(corners, 'Y').map(
    (percent) => (percent / 100) * height,
  ) as unknown as Places

  // The projection of the unit square: (a u + b v + x0, d u + e v + y0) / (g u + h v + 1).
  const dx = x0 - x1 + x2 - x3
  const dy = y0 - y1 + y2 - y3
  const area = (x1 - x2) * (y3 - y2) - (x3 - x2) * (y1 - y2)
  const g = (dx * (y3 - y2) - (x3 - x2) * dy) / area
  const h = ((x1 - x2) * dy - dx * (y1 - y2)) / area
  const a = x1 - x0 + g * x1
  const b = x3 - x0 + h * x3
  const d = y1 - y0 + g * y1
  const e = y3 - y0 + h * y3
  const determinant = a * (e - y0 * h) - b * (d - y0 * g) + x0 * (d * h - e * g)
  // Corners in one line leave nothing to see.
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-6) return newPixels(width, height)

  return warp(
    image,
    (spot) => {
      const px = spot.x + 0.5
      const py = spot.y + 0.5
      const u = (e - y0 * h) * px + (x0 * h - b) * py + (b * y0 - x0 * e)
      const v = (y0 * g - d) * px + (a - x0 * g) * py + (x0 * d - a * y0)
      const w = (d * h - e * g) * px + (b * g - a * h) * py + (a * e - b * d)
      const isBehind = w / determinant <= 0
      spot.x = isBehind ? -1 : (u / w) * width - 0.5
      spot.y = isBehind ? -1 : (v / w) * height - 0.5
    },
    true,
  )
}

/** How far a point may go without the picture folding over itself, as a share of a cell. */
const FARTHEST = 0.3

/** Pushes the inner points of a grid about; the frame's edge stays where it is. */
export function applyMeshWarp(
  image: Pixels,
  { gridSize, amount }: ParamsOf<'mesh-warp'>,
  { random }: CpuFrame,
): Pixels {
  const { width, height } = image
  const cells = Math.max(2, Math.round(gridSize))
  const points = cells + 1
  const isInside = (i: number) => i > 0 && i < cells
  const push = Float64Array.from({ length: points * points * 2 }, (_, i) => {
    const point = i >> 1
    const shift = random() * 2 - 1
    return isInside(point % points) && isInside(Math.floor(point / points))
      ? (shift * FARTHEST * amount) / 100 / cells
      : 0
  })
  return warp(image, (spot) => {
    const u = (spot.x / width) * cells
    const v = (spot.y / height) * cells
    const left = Math.floor(u)
    const top = Math.floor(v)
    const fx = smoothstep(0, 1, u - left)
    const fy = smoothstep(0, 1, v - top)
    const at = (top * points + left) * 2
    const below = at + points * 2
    const shift = (axis: number) =>
      (push[at + axis]! * (1 - fx) + push[at + 2 + axis]! * fx) * (1 - fy) +
      (push[below + axis]! * (1 - fx) + push[below + 2 + axis]! * fx) * fy
    spot.x += shift(0) * width
    spot.y += shift(1) * height
  })
}
