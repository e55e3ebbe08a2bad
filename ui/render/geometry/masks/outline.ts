import type { Size } from '@/common/geometry'
import { parameterAtLength } from '@/common/graphics'
import type { BezierMask, MaskVertex, Point } from '@/common/project'
import { controlPoints, curveLength, pointOnCurve, wholeVertex } from './vertices'

const inPixels = (vertices: readonly MaskVertex[], { width, height }: Size) =>
  vertices.map((vertex) => {
    const { x, y, inX, inY, outX, outY, feather = 0 } = wholeVertex(vertex)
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

type SoftMask = Pick<BezierMask, 'vertices' | 'feather'>

/** How soft a mask is all along its outline; null where some of its points differ. */
function evenFeather({ vertices, feather = 0 }: SoftMask): number | null {
  const own = vertices.map((vertex) => vertex.feather ?? feather)
  // A point that was once added has brought a 0 to all of them.
  return own.every((value) => value === own[0]) ? own[0] || feather : null
}

/** How soft masks are that are all alike, and so softened as one; null where each has its own, or one differs along its way. */
export function featherOf(masks: readonly SoftMask[]): number | null {
  const [first, ...others] = masks.map(evenFeather)
  return others.every((feather) => feather === first) ? first! : null
}

/** Places along a closed outline, evenly spaced, each with the feather that holds there. */
export function featherAlong(vertices: readonly MaskVertex[], size: Size, count: number) {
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
    const along = lengths[segment]! > 1e-8 ? Math.min(1, (target - begun) / lengths[segment]!) : 0
    const curve = controlPoints(a, b)
    const [from, one, other, to] = curve.map(({ x, y }): [number, number] => [x, y])
    const t = parameterAtLength([from!, one!, other!, to!], target - begun)
    return { ...pointOnCurve(curve, t), feather: a.feather + (b.feather - a.feather) * along }
  })
}
