import { applyEasing } from '@/common/easing'
import type { Point } from '@/common/project'

const DEFAULT_STIFFNESS = 50
const DEFAULT_EXTENT = 80

const squareBetween = (a: Point, b: Point) => (a.x - b.x) ** 2 + (a.y - b.y) ** 2

/** The rotation in the 2 × 2 map [[a, b], [c, d]]; none where the map leaves nothing. */
export function arapBestRotation(a: number, b: number, c: number, d: number): { cos: number; sin: number } {
  const isMirrored = a * d - b * c < 0
  const x = isMirrored ? a - d : a + d
  const y = isMirrored ? c + b : c - b
  const length = Math.hypot(x, y)
  return length < 1e-10 ? { cos: 1, sin: 0 } : { cos: x / length, sin: y / length }
}

/** Where each pin pulls the vertex that lies nearest to it, by the vertex's index. */
export function pinVertexTargets(
  vertices: readonly Point[],
  pins: readonly (Point & { stiffness?: number })[],
  targets: readonly Point[],
) {
  const constraints = new Map<number, { targetX: number; targetY: number; weight: number }>()
  if (!vertices.length) return constraints
  for (const [i, pin] of pins.entries()) {
    let nearest = 0
    for (let v = 1; v < vertices.length; v++)
      if (squareBetween(vertices[v]!, pin) < squareBetween(vertices[nearest]!, pin)) nearest = v
    const vertex = vertices[nearest]!
    const target = targets[i]!
    constraints.set(nearest, {
      targetX: target.x + vertex.x - pin.x,
      targetY: target.y + vertex.y - pin.y,
      weight: (1000 * (pin.stiffness || DEFAULT_STIFFNESS)) / DEFAULT_STIFFNESS,
    })
  }
  return constraints
}

/** How strongly starch pins hold each vertex in its place. */
export function starchInfluence(
  vertices: readonly Point[],
  starchPins: readonly (Point & { stiffness?: number; extent?: number })[],
) {
  if (!starchPins.length) return []
  return vertices.map((vertex) => {
    let influence = 0
    let sum = 0
    let stiffness = 0
    for (const pin of starchPins) {
      const reach = 2 * (pin.extent || DEFAULT_EXTENT)
      const distance = Math.sqrt(squareBetween(vertex, pin))
      if (distance >= 2 * reach) continue
      const hold = Math.exp(-2 * (distance / reach) ** 2)
      influence = Math.max(influence, hold)
      sum += hold
      stiffness += hold * (pin.stiffness ?? 1)
    }
    return { influence, stiffness: sum > 0 ? stiffness / sum : 1 }
  })
}

/** Pulls a deformed mesh back towards its rest where starch holds it. */
export const applyStarchInfluence = (
  deformed: readonly Point[],
  rest: readonly Point[],
  influences: ReturnType<typeof starchInfluence>,
): Point[] =>
  deformed.map((vertex, i) => {
    const held = influences[i]
    if (!held || held.influence <= 0) return vertex
    const share = held.influence * held.stiffness
    const { x, y } = rest[i]!
    return { x: vertex.x + (x - vertex.x) * share, y: vertex.y + (y - vertex.y) * share }
  })

/** The movement between two keyed places of a pin; unknown words move evenly. */
export const easePinProgress = (progress: number, easing?: string) => applyEasing(progress, easing)
