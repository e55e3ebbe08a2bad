import type { Vec2 } from '../model/types'
import { distance, mix } from '../path/vector'

export interface LinePoint {
  at: Vec2
  /** Length of the line up to here. */
  along: number
}

export function measured(points: readonly Vec2[]): LinePoint[] {
  let along = 0
  return points.map((at, i) => {
    if (i > 0) along += distance(points[i - 1]!, at)
    return { at, along }
  })
}

export function stretchOf(line: readonly LinePoint[], from: number, to: number): LinePoint[] {
  const at = (along: number): LinePoint => {
    const next = Math.max(
      1,
      line.findIndex((point) => point.along >= along),
    )
    const [a, b] = [line[next - 1]!, line[next]!]
    const span = b.along - a.along
    return { at: span > 0 ? mix(a.at, b.at, (along - a.along) / span) : a.at, along }
  }
  return [at(from), ...line.filter(({ along }) => along > from && along < to), at(to)]
}

/** Cuts a line, or a part of one, into its strokes; all of it where there are no gaps. */
export function dashed(line: readonly LinePoint[], dashes: readonly number[], offset: number): LinePoint[][] {
  const [begin, total] = [line[0]?.along ?? 0, line.at(-1)?.along ?? 0]
  // A pattern with an odd number of lengths swaps strokes and gaps each time around.
  const pattern = dashes.length % 2 ? [...dashes, ...dashes] : dashes
  const length = pattern.reduce((sum, dash) => sum + dash, 0)
  if (!(length > 0) || total / length > 10_000) return [[...line]]
  const strokes: LinePoint[][] = []
  let at = -(((offset % length) + length) % length)
  for (let i = 0; at < total; i = (i + 1) % pattern.length) {
    const end = at + pattern[i]!
    if (i % 2 === 0 && end > begin && end > at)
      strokes.push(stretchOf(line, Math.max(begin, at), Math.min(total, end)))
    at = end
  }
  return strokes
}
