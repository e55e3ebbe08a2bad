import type { FloorPosition, RoomPlan } from '@/making/script'

/** Nobody stands in a wall. */
const FROM_WALL = 0.3

export const centimetres = (metres: number): number => Math.round(metres * 100) / 100 + 0

/** The lower bound wins where a thing is larger than its room. */
export const within = (low: number, value: number, high: number): number =>
  Math.max(low, Math.min(high, value))

/** The nearest place of the floor on which somebody can stand. */
export const standingPlace = ([x, z]: FloorPosition, { width, depth }: RoomPlan['room']): FloorPosition => [
  centimetres(within(-width / 2 + FROM_WALL, x, width / 2 - FROM_WALL)),
  centimetres(within(FROM_WALL, z, depth - FROM_WALL)),
]

export const distance = (a: FloorPosition, b: FloorPosition): number =>
  centimetres(Math.hypot(a[0] - b[0], a[1] - b[1]))

/** Whether two places differ by more than is seen. */
export const isApart = (a: FloorPosition, b: FloorPosition): boolean =>
  a.some((value, axis) => Math.abs(value - b[axis]!) >= 0.05 - 1e-9)
