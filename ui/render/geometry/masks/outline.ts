import type { Size } from '@/common/geometry'
import type { MaskVertex, Point } from '@/common/project'
import { controlPoints, curveLength, pointOnCurve, wholeVertex } from './vertices'

const inPixels = (vertices: readonly MaskVertex[], { width, height }: Size) =>
  vertices.map((vertex) => {
    const { x, y, inX, inY, outX, outY, feather } = wholeVertex(vertex)
    const [across, down] = [width / 100, height / 100]
    return {
      x: x * across,
      inX: inX * across,
      outX: outX * across,
      y: y * down,
      inY: inY * down,
      outY: outY * down,
      feather,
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
