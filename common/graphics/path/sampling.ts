import { lastPassing } from '@/common/basics'
import type { Point } from '@/common/project'
import { flattenPath } from './segments'
import { parseSvgPathData } from './svg'

export interface PathSample extends Point {
  /** Radians. */
  angle: number
}

/** So close do the samples lie to curves and arcs, in pixels. */
const TOLERANCE = 0.05

interface Line {
  points: readonly Point[]
  /** Length up to each point. */
  lengths: readonly number[]
}

/** All parts of a path as lines; the ways between the parts count for nothing. */
function linesOf(path: string): Line {
  const points: Point[] = []
  const lengths: number[] = []
  let length = 0
  for (const part of parseSvgPathData(path) ?? [])
    for (const [i, [x, y]] of flattenPath(part, TOLERANCE).entries()) {
      const last = points.at(-1)
      if (i > 0 && last) length += Math.hypot(x - last.x, y - last.y)
      points.push({ x, y })
      lengths.push(length)
    }
  return { points, lengths }
}

interface PathLine {
  length: number
  /** The point at a share of the length, and which way the path runs there. */
  at(share: number): PathSample
}

export function pathSampler(path: string): PathLine {
  const { points, lengths } = linesOf(path)
  const length = lengths.at(-1) ?? 0
  if (points.length < 2 || length < 0.01)
    return { length: 0, at: () => ({ x: 0, y: 0, ...points[0], angle: 0 }) }
  const at = (share: number) => {
    const wanted = Math.min(1, Math.max(0, share)) * length
    let place = lastPassing(lengths, (along) => along <= wanted)
    // At the very end the way there tells the direction.
    while (place > 0 && (place === points.length - 1 || lengths[place + 1] === lengths[place])) place--
    const [from, to] = [points[place]!, points[place + 1]!]
    const along = (wanted - lengths[place]!) / (lengths[place + 1]! - lengths[place]! || 1)
    return {
      x: from.x + (to.x - from.x) * along,
      y: from.y + (to.y - from.y) * along,
      angle: Math.atan2(to.y - from.y, to.x - from.x),
    }
  }
  return { length, at }
}
