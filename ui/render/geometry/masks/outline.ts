import { sum } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { lengthTable, parameterAtLength, pathSegments, pointAt, type Vec2 } from '@/common/graphics'
import type { BezierMask, MaskVertex } from '@/common/project'
import { maskPath } from './vertices'

const text = ([x, y]: Vec2) => `${x.toFixed(2)},${y.toFixed(2)}`

/** A mask's outline as the text of a path, in pixels. */
export function maskPathData(vertices: readonly MaskVertex[], closed: boolean, size: Size): string {
  const isClosed = closed && vertices.length > 1
  const path = maskPath(vertices, isClosed, size)
  if (!path.vertices[0]) return ''
  const curves = pathSegments(path).map(([, ...points]) => ` C${points.map(text).join(' ')}`)
  return `M${text(path.vertices[0])}${curves.join('')}${isClosed ? ' Z' : ''}`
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
  const curves = pathSegments(maskPath(vertices, true, size))
  const tables = curves.map((curve) => lengthTable(curve))
  const lengths = tables.map((table) => table.at(-1)!)
  const total = sum(lengths)
  const featherAt = (i: number) => vertices[i % vertices.length]!.feather ?? 0
  let side = 0
  let begun = 0
  return Array.from({ length: count }, (_, k) => {
    const target = (k / count) * total
    while (side < curves.length - 1 && begun + lengths[side]! < target) begun += lengths[side++]!
    const along = lengths[side]! > 1e-8 ? Math.min(1, (target - begun) / lengths[side]!) : 0
    const [x, y] = pointAt(curves[side]!, parameterAtLength(curves[side]!, target - begun, tables[side]))
    return { x, y, feather: featherAt(side) + (featherAt(side + 1) - featherAt(side)) * along }
  })
}
