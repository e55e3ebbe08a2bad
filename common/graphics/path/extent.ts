import type { BezierPath } from '../model/types'
import { add } from './vector'

/** Size of the smallest box around the origin that holds a path with its handles. */
export function pathHalfExtent({ vertices, inTangents, outTangents }: BezierPath): [number, number] {
  let [w, h] = [0, 0]
  for (const [index, vertex] of vertices.entries()) {
    for (const [x, y] of [vertex, add(vertex, inTangents[index]!), add(vertex, outTangents[index]!)]) {
      w = Math.max(w, 2 * Math.abs(x))
      h = Math.max(h, 2 * Math.abs(y))
    }
  }
  return [w, h]
}
