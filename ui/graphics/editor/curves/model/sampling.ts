/*
 * Turns an animated property into lists of points over a span of time, either its values or its
 * speed. Values are read at even steps plus the moments around each key, while speeds are gathered
 * segment by segment, with zero before the first key and after the last.
 */
import { type GraphicLeaf, propertyValueAt, resolvedKeys, segmentSpeedAt } from '@/common/graphics'
import { partOf } from './entries'

export type GraphPoint = readonly [t: number, value: number]
type Span = readonly [from: number, to: number]

/**
 * Both ends are included: a count of 5 from 0 to 100 gives 0, 25, 50, 75 and 100. A count of 1
 * gives just the start, without dividing by zero.
 */
const spread = ([from, to]: Span, count: number) =>
  Array.from({ length: count }, (_, i) => from + ((to - from) * i) / Math.max(1, count - 1))

/** The value over time, one line for each of its numbers. A jump is upright: the tick before a key counts too. */
export function valueCurves(prop: GraphicLeaf, span: Span, samples: number): GraphPoint[][] {
  const [from, to] = span
  // Values that are neither a number nor a list have nothing to plot.
  const dims = Array.isArray(prop.value) ? prop.value.length : typeof prop.value === 'number' ? 1 : 0
  if (dims === 0 || !(to > from)) return []
  const atKeys = resolvedKeys(prop).flatMap(({ t }) => [t - 1, t])
  // The key times have to be sorted in, or the line would run backwards to reach them.
  const times = [...spread(span, samples), ...atKeys.filter((t) => t >= from && t <= to)].sort(
    (a, b) => a - b,
  )
  const values = times.map((t) => propertyValueAt(prop, t))
  return Array.from({ length: dims }, (_, dim) =>
    times.map((t, i): GraphPoint => [t, partOf(values[i], dim)]),
  )
}

/** How fast the value changes over time. */
export function speedCurve(prop: GraphicLeaf, [from, to]: Span, samples: number): GraphPoint[] {
  const keys = resolvedKeys(prop)
  if (keys.length < 2)
    return [
      [from, 0],
      [to, 0],
    ]
  const points: GraphPoint[] = []
  const first = keys[0]!.t
  const last = keys.at(-1)!.t
  if (from < first) points.push([from, 0], [Math.min(first, to), 0])
  for (let i = 0; i < keys.length - 1; i++) {
    // Neighbouring segments both put a point on the key they share, so a sudden change of speed
    // there is drawn upright.
    const [a, b] = [keys[i]!, keys[i + 1]!]
    const [start, end] = [Math.max(from, a.t), Math.min(to, b.t)]
    if (b.t <= a.t || start >= end) continue
    // Samples are shared out by visible length: of 200 samples, a segment filling a quarter of the
    // span gets 50. Two is the least that reaches both of its ends.
    const count = Math.max(2, Math.ceil((samples * (end - start)) / Math.max(1, to - from)))
    for (const t of spread([start, end], count)) points.push([t, segmentSpeedAt(a, b, t)])
  }
  if (to > last) points.push([Math.max(last, from), 0], [to, 0])
  return points
}
