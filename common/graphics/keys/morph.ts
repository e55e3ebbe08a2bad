import type { BezierPath, GraphicLeaf, GraphicValue, Vec2 } from '../model/types'
import { inTimeOrder } from './key'

export const isPathValue = (value: GraphicValue | undefined): value is BezierPath =>
  typeof value === 'object' && 'vertices' in value

const POINT_LISTS = ['vertices', 'inTangents', 'outTangents'] as const

/** Only paths with the same number of points and ends can turn into each other. */
const canMorph = (a: BezierPath, b: BezierPath) =>
  a.closed === b.closed && POINT_LISTS.every((list) => a[list]?.length === b[list]?.length)

export function morphPath(a: BezierPath, b: BezierPath, p: number): BezierPath {
  if (!canMorph(a, b)) return a
  const mix = (from: readonly Vec2[], to: readonly Vec2[]) =>
    from.map(([x, y], i): Vec2 => {
      const [toX = x, toY = y] = to[i]!
      return [x + p * (toX - x), y + p * (toY - y)]
    })
  return {
    vertices: mix(a.vertices, b.vertices),
    inTangents: mix(a.inTangents, b.inTangents),
    outTangents: mix(a.outTangents, b.outTangents),
    closed: a.closed,
  }
}

/** Keys whose path can't turn into the next one and so jumps. */
export function incompatiblePathKeys({ keys }: Pick<GraphicLeaf, 'keys'>): Set<string> {
  const sorted = inTimeOrder(keys)
  const found = new Set<string>()
  for (const [index, { id, v }] of sorted.entries()) {
    const next = sorted[index + 1]?.v
    if (isPathValue(v) && isPathValue(next) && !canMorph(v, next)) found.add(id)
  }
  return found
}
