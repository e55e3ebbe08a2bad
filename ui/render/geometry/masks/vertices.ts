import { around } from '@/common/easing'
import type { MaskVertex, Point } from '@/common/project'

/** A vertex with everything that is drawn of it; without a softness of its own it has that of its mask. */
type WholeVertex = Required<Omit<MaskVertex, 'feather'>> & Pick<MaskVertex, 'feather'>

export const wholeVertex = ({
  x,
  y,
  inX = 0,
  inY = 0,
  outX = 0,
  outY = 0,
  feather,
}: MaskVertex): WholeVertex => ({
  x,
  y,
  inX,
  inY,
  outX,
  outY,
  ...(feather !== undefined && { feather }),
})

const mix = (a: number, b: number, t: number) => a + (b - a) * t

function featherBetween(a: MaskVertex, b: MaskVertex, t: number, even = 0): Pick<MaskVertex, 'feather'> {
  const [from = even, to = even] = [a.feather, b.feather]
  return (a.feather ?? b.feather) === undefined ? {} : { feather: mix(from, to, t) }
}

/** The curve from a vertex to the next one: its two ends and the two points that bend it. */
export const controlPoints = (a: MaskVertex, b: MaskVertex): [Point, Point, Point, Point] => [
  { x: a.x, y: a.y },
  { x: a.x + (a.outX ?? 0), y: a.y + (a.outY ?? 0) },
  { x: b.x + (b.inX ?? 0), y: b.y + (b.inY ?? 0) },
  { x: b.x, y: b.y },
]

export function pointOnCurve([p0, p1, p2, p3]: [Point, Point, Point, Point], t: number): Point {
  const s = 1 - t
  const at = (key: 'x' | 'y') =>
    s ** 3 * p0[key] + 3 * s * s * t * p1[key] + 3 * s * t * t * p2[key] + t ** 3 * p3[key]
  return { x: at('x'), y: at('y') }
}

function slopeOnCurve([p0, p1, p2, p3]: [Point, Point, Point, Point], t: number): Point {
  const s = 1 - t
  const at = (key: 'x' | 'y') =>
    3 * s * s * (p1[key] - p0[key]) + 6 * s * t * (p2[key] - p1[key]) + 3 * t * t * (p3[key] - p2[key])
  return { x: at('x'), y: at('y') }
}

/** Gauss nodes and their weights, which add up to one. */
const NODES = [
  [0.0469101, 0.11846345],
  [0.2307653, 0.23931435],
  [0.5, 0.28444445],
  [0.7692347, 0.23931435],
  [0.9530899, 0.11846345],
] as const

export const curveLength = (a: MaskVertex, b: MaskVertex): number => {
  const curve = controlPoints(a, b)
  return NODES.reduce((sum, [t, weight]) => {
    const { x, y } = slopeOnCurve(curve, t)
    return sum + weight * Math.hypot(x, y)
  }, 0)
}

/** A curve's own two halves at a place, which together are the same curve. */
function cut(a: WholeVertex, b: WholeVertex, t: number, even = 0): [WholeVertex, WholeVertex, WholeVertex] {
  const towards = (from: Point, to: Point): Point => ({ x: mix(from.x, to.x, t), y: mix(from.y, to.y, t) })
  const [p0, p1, p2, p3] = controlPoints(a, b)
  const [start, middle, end] = [towards(p0, p1), towards(p1, p2), towards(p2, p3)]
  const [into, out] = [towards(start, middle), towards(middle, end)]
  const at = towards(into, out)
  return [
    { ...a, outX: start.x - a.x, outY: start.y - a.y },
    {
      ...at,
      inX: into.x - at.x,
      inY: into.y - at.y,
      outX: out.x - at.x,
      outY: out.y - at.y,
      ...featherBetween(a, b, t, even),
    },
    { ...b, inX: end.x - b.x, inY: end.y - b.y },
  ]
}

/** The same closed outline with more vertices: its longest sides are cut into equal parts. */
export function withMoreVertices(vertices: readonly MaskVertex[], count: number): WholeVertex[] {
  const whole = vertices.map(wholeVertex)
  if (!whole.length || count <= whole.length) return whole
  const lengths = whole.map((vertex, i) => curveLength(vertex, whole[(i + 1) % whole.length]!))
  const parts = whole.map(() => 1)
  for (let extra = count - whole.length; extra > 0; extra--) {
    let longest = 0
    for (const [i, length] of lengths.entries())
      if (length / parts[i]! > lengths[longest]! / parts[longest]! + 1e-9) longest = i
    parts[longest]!++
  }
  const cutUp: WholeVertex[] = []
  let into: Pick<WholeVertex, 'inX' | 'inY'> | null = null
  for (const [i, own] of whole.entries()) {
    const next = whole[(i + 1) % whole.length]!
    let from: WholeVertex = into ? { ...own, ...into } : own
    let to = next
    for (let left = parts[i]!; left > 1; left--) {
      const [first, between, last] = cut(from, to, 1 / left)
      cutUp.push(first)
      from = between
      to = last
    }
    cutUp.push(from)
    into = { inX: to.inX, inY: to.inY }
  }
  return into ? cutUp.with(0, { ...cutUp[0]!, ...into }) : cutUp
}

const PLACES_ON_A_SIDE = 40

/** An outline with one more vertex, where it comes closest to a place in percent, and the index of that. */
export function withVertexNear(
  vertices: readonly MaskVertex[],
  at: Point,
  { width, height, feather }: { width: number; height: number; feather?: number },
): { vertices: WholeVertex[]; index: number } {
  const whole = vertices.map(wholeVertex)
  let nearest = { side: 0, t: 0.5, away: Number.POSITIVE_INFINITY }
  for (const [side, vertex] of whole.entries()) {
    const curve = controlPoints(vertex, whole[(side + 1) % whole.length]!)
    for (let step = 1; step < PLACES_ON_A_SIDE; step++) {
      const t = step / PLACES_ON_A_SIDE
      const { x, y } = pointOnCurve(curve, t)
      const away = Math.hypot((x - at.x) * width, (y - at.y) * height)
      if (away < nearest.away) nearest = { side, t, away }
    }
  }
  const { side, t } = nearest
  const next = (side + 1) % whole.length
  const [before, between, after] = cut(whole[side]!, whole[next]!, t, feather)
  const index = side + 1
  return { index, vertices: whole.with(side, before).with(next, after).toSpliced(index, 0, between) }
}

/** By how many places the second outline has to be turned so that its vertices lie closest to the first one's. */
function bestVertexRotation(a: readonly Point[], b: readonly Point[]): number {
  const count = a.length
  if (count <= 1) return 0
  const cost = (offset: number) =>
    a.reduce((sum, { x, y }, i) => {
      const other = b[(i + offset) % count]!
      return sum + (other.x - x) ** 2 + (other.y - y) ** 2
    }, 0)
  let best = 0
  let least = cost(0)
  const attempt = (from: number, to: number, by: number) => {
    for (let offset = from; offset <= to; offset += by) {
      const found = cost(offset)
      if (found < least) [best, least] = [offset, found]
    }
  }
  const coarse = Math.max(1, Math.floor(count / 20))
  attempt(coarse, count - 1, coarse)
  if (coarse > 1) attempt(Math.max(0, best - coarse), Math.min(count - 1, best + coarse), 1)
  return best
}

/** An outline on its way to another one, which may have more vertices and begin elsewhere. */
export function morphMaskVertices(from: readonly MaskVertex[], to: readonly MaskVertex[], t: number) {
  if (!from.length || !to.length) return (from.length ? from : to).map(wholeVertex)
  const count = Math.max(from.length, to.length)
  const a = withMoreVertices(from, count)
  const b = withMoreVertices(to, count)
  const offset = bestVertexRotation(a, b)
  return a.map((vertex, i) => {
    const other = b[(i + offset) % count]!
    const { feather: _, ...between } = vertex
    for (const key of Object.keys(between) as (keyof typeof between)[])
      between[key] = mix(vertex[key], other[key], t)
    return { ...between, ...featherBetween(vertex, other, t) }
  })
}

/** Keyed outlines in straight lines between their times. */
export function interpolateVertexKeyframes(
  base: readonly MaskVertex[],
  keyframes: readonly { time: number; vertices: MaskVertex[] }[] | undefined,
  time: number,
): readonly MaskVertex[] {
  const found = around(keyframes ?? [], time)
  if (!found) return base
  const [from, to, share] = found
  return share ? morphMaskVertices(from.vertices, to.vertices, share) : from.vertices
}
