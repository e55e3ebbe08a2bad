import { around } from '@/common/easing'
import type { Size } from '@/common/geometry'
import {
  type BezierPath,
  pathSegments,
  pointAt,
  segmentLength,
  splitSegment,
  type Vec2,
} from '@/common/graphics'
import type { MaskVertex, Point } from '@/common/project'

/** A vertex with everything that is drawn of it; without a softness of its own it has that of its mask. */
type WholeVertex = Required<Omit<MaskVertex, 'feather'>> & Pick<MaskVertex, 'feather'>

const wholeVertex = (vertex: MaskVertex): WholeVertex => ({ inX: 0, inY: 0, outX: 0, outY: 0, ...vertex })

const mix = (a: number, b: number, t: number) => a + (b - a) * t

function featherBetween(a: MaskVertex, b: MaskVertex, t: number, even = 0): Pick<MaskVertex, 'feather'> {
  const [from = even, to = even] = [a.feather, b.feather]
  return (a.feather ?? b.feather) === undefined ? {} : { feather: mix(from, to, t) }
}

/** A mask's outline as graphics know it, in pixels of a frame or, without one, in percent. */
export function maskPath(
  vertices: readonly MaskVertex[],
  closed = true,
  { width, height }: Size = { width: 100, height: 100 },
): BezierPath {
  const placed = (x = 0, y = 0): Vec2 => [(x / 100) * width, (y / 100) * height]
  return {
    vertices: vertices.map(({ x, y }) => placed(x, y)),
    inTangents: vertices.map(({ inX, inY }) => placed(inX, inY)),
    outTangents: vertices.map(({ outX, outY }) => placed(outX, outY)),
    closed,
  }
}

/** A curve's own two halves at a place, which together are the same curve. */
function cut(a: WholeVertex, b: WholeVertex, t: number, even = 0): [WholeVertex, WholeVertex, WholeVertex] {
  const [curve] = pathSegments(maskPath([a, b], false))
  const [[, start, into, [x, y]], [, out, end]] = splitSegment(curve!, t)
  return [
    { ...a, outX: start[0] - a.x, outY: start[1] - a.y },
    {
      x,
      y,
      inX: into[0] - x,
      inY: into[1] - y,
      outX: out[0] - x,
      outY: out[1] - y,
      ...featherBetween(a, b, t, even),
    },
    { ...b, inX: end[0] - b.x, inY: end[1] - b.y },
  ]
}

/** The same closed outline with more vertices: its longest sides are cut into equal parts. */
export function withMoreVertices(vertices: readonly MaskVertex[], count: number): WholeVertex[] {
  const whole = vertices.map(wholeVertex)
  if (!whole.length || count <= whole.length) return whole
  const lengths = pathSegments(maskPath(whole)).map(segmentLength)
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
  for (const [side, curve] of pathSegments(maskPath(whole)).entries())
    for (let step = 1; step < PLACES_ON_A_SIDE; step++) {
      const t = step / PLACES_ON_A_SIDE
      const [x, y] = pointAt(curve, t)
      const away = Math.hypot((x - at.x) * width, (y - at.y) * height)
      if (away < nearest.away) nearest = { side, t, away }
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
