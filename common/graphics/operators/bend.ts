/*
 * Moves vertices and handles around a centre. `pucker` takes the middle of each path on its own,
 * while `twist` shares one centre and one radius among all paths, so it has to measure them all
 * before it turns the first.
 */
import type { Vec2 } from '../model/types'
import { withPoints } from '../path/segments'
import { add, distance, mix, subtract } from '../path/vector'
import { each, isUsable, type PathOperator } from './types'

const middleOf = (points: readonly Vec2[]): Vec2 => {
  const [x, y] = points.reduce((sum, point) => add(sum, point), [0, 0])
  return [x / points.length, y / points.length]
}

/** Draws the corners in and pushes the handles out, or the other way round. */
export const pucker: PathOperator = (paths, params) => {
  const share = params.number('amount', 0) / 100
  if (share === 0) return paths.map((path) => [path])
  return each((path) => {
    const centre = middleOf(path.vertices)
    const vertices = path.vertices.map((vertex) => mix(vertex, centre, share))
    // Handles are relative, so each tip is made absolute, pushed away from the centre and measured
    // again from the moved vertex. With amount 50 and centre (0, 0), vertex (100, 0) goes to (50,
    // 0), its tip (100, 20) to (150, 30), and the handle becomes (100, 30).
    const pushed = (tangents: readonly Vec2[]) =>
      tangents.map((tangent, i) =>
        subtract(mix(add(path.vertices[i]!, tangent), centre, -share), vertices[i]!),
      )
    return withPoints(path, () => vertices, pushed)
  })(paths)
}

const turned = ([x, y]: Vec2, angle: number): Vec2 => {
  const [c, s] = [Math.cos(angle), Math.sin(angle)]
  return [x * c - y * s, x * s + y * c]
}

/** Turns each point around the centre, the farther out the more. */
export const twist: PathOperator = (paths, params) => {
  const angle = (params.number('angle', 0) * Math.PI) / 180
  const centre = params.pair('center', [0, 0])
  const points = paths.filter(isUsable).flatMap(({ vertices }) => vertices)
  // Folded rather than spread into `Math.max`, which very many points could push past the limit of
  // arguments. A radius of 0 leaves nothing to divide by below.
  const radius = points.reduce((most, point) => Math.max(most, distance(point, centre)), 0)
  if (angle === 0 || !(radius > 0)) return paths.map((path) => [path])
  return each((path) => {
    const angles = path.vertices.map((vertex) => (angle * distance(vertex, centre)) / radius)
    return withPoints(
      path,
      (points) => points.map((point, i) => add(centre, turned(subtract(point, centre), angles[i]!))),
      (tangents) => tangents.map((tangent, i) => turned(tangent, angles[i]!)),
    )
  })(paths)
}
