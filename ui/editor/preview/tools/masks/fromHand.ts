import { simplifyPolyline } from '@/common/editing'
import type { Size } from '@/common/geometry'
import type { MaskVertex, Point } from '@/common/project'
import { autoSmoothMaskVertices, distance } from '@/ui/render/geometry'

/** Percent that a trembling hand may stray from the outline. */
const TOLERANCE = 0.8

/** How far a line turns at a corner, at least. */
const CORNER = (50 / 180) * Math.PI
/** In percent of the frame's height. */
const LONGEST_STRETCH = 4

/** The place so far along a closed line from one of its points, backwards with a step of -1. */
function along(points: readonly Point[], from: number, stretch: number, step: 1 | -1): Point {
  let here = points[from]!
  let left = stretch
  for (let passed = 1; passed <= points.length; passed++) {
    const next = points.at((from + passed * step) % points.length)!
    const length = distance(here, next)
    if (length >= left && length > 0)
      return {
        x: here.x + ((next.x - here.x) * left) / length,
        y: here.y + ((next.y - here.y) * left) / length,
      }
    left -= length
    here = next
  }
  return here
}

/**
 * Whether a closed line turns sharply at a point. It is seen over a stretch, since a hand trembles; that is short
 * beside the whole, since small circles turn soon.
 */
function isCorner(points: readonly Point[], at: number, stretch: number): boolean {
  const [before, here, after] = [along(points, at, stretch, -1), points[at]!, along(points, at, stretch, 1)]
  const turn =
    Math.atan2(after.y - here.y, after.x - here.x) - Math.atan2(here.y - before.y, here.x - before.x)
  return Math.cos(turn) < Math.cos(CORNER)
}

/** An outline through what a hand has drawn, soft except at its corners; it ends where it began. */
export function fromHand(points: readonly Point[], { width, height }: Size): MaskVertex[] {
  if (points.length < 3) return []
  const half = Math.floor(points.length / 2)
  const [there, back] = [points.slice(0, half + 1), points.slice(half)].map((way) =>
    simplifyPolyline(way, TOLERANCE),
  ) as [Point[], Point[]]
  const round = [...there.slice(0, -1), ...back]
  const isShut = distance(round[0]!, round.at(-1)!) < 2 * TOLERANCE
  const kept = isShut ? round.slice(0, -1) : round
  // As it is seen: percent of a wide frame are wider than high.
  const seen = points.map(({ x, y }) => ({ x: (x * width) / height, y }))
  const length = seen.reduce((sum, point, at) => sum + distance(seen.at(at - 1)!, point), 0)
  const stretch = Math.min(LONGEST_STRETCH, length / 12)
  return autoSmoothMaskVertices(kept.map(({ x, y }) => ({ x, y }))).map((vertex, at) =>
    isCorner(seen, points.indexOf(kept[at]!), stretch)
      ? { ...vertex, inX: 0, inY: 0, outX: 0, outY: 0 }
      : vertex,
  )
}
