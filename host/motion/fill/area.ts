/*
 * Turns points into upright boxes, which can be merged and padded, and measures how far a point
 * lies from a closed outline. A point counts as a box without size, so an empty list gives an
 * inside-out box, with left at Infinity and right at -Infinity.
 */
import type { Point } from '@/common/project'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export const grown = ({ left, top, right, bottom }: Box, x: number, y = x): Box => ({
  left: left - x,
  top: top - y,
  right: right + x,
  bottom: bottom + y,
})

export const joined = (boxes: readonly Box[]): Box => ({
  left: Math.min(...boxes.map(({ left }) => left)),
  top: Math.min(...boxes.map(({ top }) => top)),
  right: Math.max(...boxes.map(({ right }) => right)),
  bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
})

export const boxAround = (points: readonly Point[]): Box =>
  joined(points.map(({ x, y }) => ({ left: x, top: y, right: x, bottom: y })))

/** How far outside of an outline a point lies; 0 inside of it. */
export function awayFrom(outline: readonly Point[], x: number, y: number): number {
  let isInside = false
  let nearest = Number.POSITIVE_INFINITY
  for (let i = 0, j = outline.length - 1; i < outline.length; j = i++) {
    const [a, b] = [outline[i]!, outline[j]!]
    // Each edge crossed on the way towards larger x flips the answer, so an odd count means
    // inside. A level edge fails the first test, which keeps the division from zero.
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) isInside = !isInside
    const [dx, dy] = [b.x - a.x, b.y - a.y]
    // Two equal corners in a row give 0 / 1 here instead of NaN.
    const along = Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1)))
    nearest = Math.min(nearest, (a.x + along * dx - x) ** 2 + (a.y + along * dy - y) ** 2)
  }
  return isInside ? 0 : Math.sqrt(nearest)
}
