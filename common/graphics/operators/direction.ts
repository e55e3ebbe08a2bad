import type { Vec2 } from '../model/types'
import { derivativeAt, pointAt, type Segment } from '../path/segments'
import { distance, subtract } from '../path/vector'

const CLOSE = 1e-9

export const unit = ([x, y]: Vec2): Vec2 => {
  const length = Math.hypot(x, y)
  return [x / length, y / length]
}

const towards = (from: Vec2, points: readonly Vec2[]): Vec2 | null => {
  const far = points.find((point) => distance(from, point) > CLOSE)
  return far ? unit(subtract(far, from)) : null
}

/** Where a curve sets out to; none for one without length. */
export const startDirection = ([from, a, b, to]: Segment): Vec2 | null => towards(from, [a, b, to])

/** Where a curve is heading when it arrives. */
export function endDirection([from, a, b, to]: Segment): Vec2 | null {
  const back = towards(to, [b, a, from])
  return back && [-back[0], -back[1]]
}

/** Direction at a parameter, also where the curve stands still for a moment. */
export function tangentAt(segment: Segment, u: number): Vec2 {
  const step = u < 0.5 ? 0.0001 : -0.0001
  for (const at of [u, u + step]) {
    const derivative = derivativeAt(segment, at)
    if (Math.hypot(...derivative) >= 1e-12) return unit(derivative)
  }
  const chord = subtract(pointAt(segment, 1), pointAt(segment, 0))
  return Math.hypot(...chord) > 0 ? unit(chord) : [1, 0]
}
