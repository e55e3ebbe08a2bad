import type { FloorPosition, RoomObject } from '@/making/script'

/** From here on somebody can't stand in a thing. */
export const TALL = 0.3
/** Whatever begins above heads stands in nobody's way. */
const ABOVE = 1.8
const BESIDE = 0.6

type Obstacle = Pick<RoomObject, 'pos' | 'size' | 'rotY' | 'y'>

/** A place as seen from the middle of a thing, whose front is ahead. */
function seenFrom({ pos, rotY }: Obstacle, [x, z]: FloorPosition): FloorPosition {
  const [dx, dz, turn] = [x - pos[0], z - pos[1], (rotY * Math.PI) / 180]
  return [dx * Math.cos(turn) + dz * Math.sin(turn), dz * Math.cos(turn) - dx * Math.sin(turn)]
}

/** The part of a way after which it reaches a thing that it would end in; 1 for all others. */
function freePart(thing: Obstacle, from: FloorPosition, to: FloorPosition): number {
  const { size, y } = thing
  const [start, end] = [seenFrom(thing, from), seenFrom(thing, to)]
  const half = [size[0] / 2, size[2] / 2]
  const isIn = (place: FloorPosition) => half.every((side, axis) => Math.abs(place[axis]!) < side)
  if (size[1] < TALL || y > ABOVE || isIn(start) || !isIn(end)) return 1
  const entries = half.map((side, axis) => {
    const [at, way] = [start[axis]!, end[axis]! - start[axis]!]
    return Math.abs(at) < side ? 0 : (Math.abs(at) - side) / Math.abs(way)
  })
  return Math.max(...entries)
}

/** Whoever goes to a house ends in front of it, not in its middle. */
export function outsideThings(
  from: FloorPosition,
  to: FloorPosition,
  things: readonly Obstacle[],
): FloorPosition {
  const free = Math.min(...things.map((thing) => freePart(thing, from, to)), 1)
  if (free === 1) return to
  const way = Math.hypot(to[0] - from[0], to[1] - from[1])
  const share = Math.max(0, free - BESIDE / way)
  return [from[0] + share * (to[0] - from[0]), from[1] + share * (to[1] - from[1])]
}
