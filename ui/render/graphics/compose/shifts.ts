import { getOrMake } from '@/common/basics'
import type { Mat3, Vec2 } from '@/common/graphics'

/** A picture drawn once, a part of a pixel away, and how much of it goes to which whole pixels. */
export interface Phase {
  world: Mat3
  shifts: { x: number; y: number; weight: number }[]
}

/** The two steps of a grid around a value, each with its share of it. */
function around(value: number, grid: number): Vec2[] {
  const low = Math.floor(value * grid + 1e-6)
  const share = Math.max(0, value * grid - low)
  return share < 1e-3
    ? [[low, 1]]
    : [
        [low, 1 - share],
        [low + 1, share],
      ]
}

/** Takes pictures that lie between the steps of a grid for mixes of those that lie on them. */
export function phasesOf(
  moments: readonly { world: Mat3; weight: number }[],
  base: Mat3,
  grid: number,
): Phase[] {
  const phases = new Map<string, { world: Mat3; shifts: Map<string, Phase['shifts'][number]> }>()
  const [a, b, bx, c, d, by] = base
  for (const { world, weight } of moments)
    for (const [x, shareX] of around(world[2] - bx, grid))
      for (const [y, shareY] of around(world[5] - by, grid)) {
        const [left, top] = [Math.floor(x / grid), Math.floor(y / grid)]
        const [dx, dy] = [x / grid - left, y / grid - top]
        const { shifts } = getOrMake(phases, `${dx},${dy}`, () => ({
          world: [a, b, bx + dx, c, d, by + dy, 0, 0, 1] as Mat3,
          shifts: new Map(),
        }))
        const shift = getOrMake(shifts, `${left},${top}`, () => ({ x: left, y: top, weight: 0 }))
        shift.weight += weight * shareX * shareY
      }
  return Array.from(phases.values(), ({ world, shifts }) => ({ world, shifts: [...shifts.values()] }))
}
