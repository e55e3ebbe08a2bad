import type { MaskVertex, Point } from '@/common/project'
import { controlPoints, curveLength, pointOnCurve, wholeVertex } from './vertices'

interface Size {
  width: number
  height: number
}

const inPixels = (vertices: readonly MaskVertex[], { width, height }: Size) =>
  vertices.map((vertex) => {
    const { x, y, inX, inY, outX, outY, feather } = wholeVertex(vertex)
    const [across, down] = [width / 100, height / 100]
    return {
      ...{ x: x * across, inX: inX * across, outX: outX * across },
      ...{ y: y * down, inY: inY * down, outY: outY * down, feather },
    }
  })

const text = ({ x, y }: Point) => `${x.toFixed(2)},${y.toFixed(2)}`

/** A mask's outline as the text of a path, in pixels. */
export function maskPathData(vertices: readonly MaskVertex[], closed: boolean, size: Size): string {
  const points = inPixels(vertices, size)
  const first = points[0]
  if (!first) return ''
  const curveTo = (from: MaskVertex, to: MaskVertex) =>
    ` C${controlPoints(from, to).slice(1).map(text).join(' ')}`
  const open = `M${text(first)}${points
    .slice(1)
    .map((point, i) => curveTo(points[i]!, point))
    .join('')}`
  return closed && points.length > 1 ? `${open}${curveTo(points.at(-1)!, first)} Z` : open
}

export const hasVaryingFeather = (vertices: readonly MaskVertex[]) =>
  vertices.some(({ feather = 0 }) => feather !== (vertices[0]?.feather ?? 0))

/** Places along a closed outline, evenly spaced, each with the feather that holds there. */
export function featherAlong(
  vertices: readonly MaskVertex[],
  size: Size,
  count: number,
): (Point & { feather: number })[] {
  const points = inPixels(vertices, size)
  const next = (i: number) => points[(i + 1) % points.length]!
  const lengths = points.map((point, i) => curveLength(point, next(i)))
  const total = lengths.reduce((sum, length) => sum + length, 0)
  let segment = 0
  let begun = 0
  return Array.from({ length: count }, (_, k) => {
    const target = (k / count) * total
    while (segment < points.length - 1 && begun + lengths[segment]! < target) begun += lengths[segment++]!
    const [a, b] = [points[segment]!, next(segment)]
    const t = lengths[segment]! > 1e-8 ? Math.min(1, (target - begun) / lengths[segment]!) : 0
    return { ...pointOnCurve(controlPoints(a, b), t), feather: a.feather + (b.feather - a.feather) * t }
  })
}

const REACH = 8

interface Hit {
  vertexIndex: number
  part: 'vertex' | 'in' | 'out'
}

/** What of a mask lies nearest to a place in pixels, if anything is near enough. Vertices win over their handles. */
export function hitTestMask(
  vertices: readonly MaskVertex[],
  at: Point,
  size: Size,
  {
    radius = REACH,
    handlesOf = () => false,
  }: { radius?: number; handlesOf?: (vertexIndex: number) => boolean } = {},
): Hit | null {
  const nearest = (hits: (Hit & Point)[]) => {
    let found: Hit | null = null
    let least = radius
    for (const { x, y, ...hit } of hits) {
      const away = Math.hypot(x - at.x, y - at.y)
      if (away < least || (away === least && !found)) [found, least] = [hit, away]
    }
    return found
  }
  const points = inPixels(vertices, size)
  const handles = points.flatMap(({ x, y, inX, inY, outX, outY }, vertexIndex): (Hit & Point)[] =>
    handlesOf(vertexIndex)
      ? [
          { vertexIndex, part: 'in', x: x + inX, y: y + inY },
          { vertexIndex, part: 'out', x: x + outX, y: y + outY },
        ]
      : [],
  )
  return (
    nearest(points.map(({ x, y }, vertexIndex) => ({ vertexIndex, part: 'vertex', x, y }))) ??
    nearest(handles)
  )
}

/** Reads a path's text; lower-case commands count as absolute. */
export function svgPathToMaskVertices(path: string, { width, height }: Size): MaskVertex[] {
  const vertices: Required<Omit<MaskVertex, 'feather'>>[] = []
  const add = (x: number, y: number, inX = 0, inY = 0) =>
    vertices.push({ x, y, inX: inX - x || 0, inY: inY - y || 0, outX: 0, outY: 0 })
  const addPlain = (x: number, y: number) => add(x, y, x, y)
  for (const [, command, rest] of path.matchAll(/([MLCQZ])([^MLCQZ]*)/gi)) {
    const numbers = (rest!.match(/-?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? []).map(Number)
    const points = Array.from({ length: Math.floor(numbers.length / 2) }, (_, i) => ({
      x: (numbers[2 * i]! / width) * 100,
      y: (numbers[2 * i + 1]! / height) * 100,
    }))
    const kind = command!.toUpperCase()
    if (kind === 'M' && points[0]) addPlain(points[0].x, points[0].y)
    if (kind === 'L') for (const { x, y } of points) addPlain(x, y)
    const size = { C: 3, Q: 2 }[kind]
    for (let i = 0; size && i + size <= points.length; i += size) {
      const last = vertices.at(-1)
      const [out, end] = [points[i]!, points[i + size - 1]!]
      if (last) Object.assign(last, { outX: out.x - last.x, outY: out.y - last.y })
      const into = points[i + size - 2]!
      add(end.x, end.y, into.x, into.y)
    }
  }
  return vertices
}
