/*
 * Decides which property a drag at a shape's frame writes, and converts between a size and the
 * value of that property. `shapeHandleTargets` takes the first primitive of the outline and
 * derives a box from it. That box then goes to `shapeBoxSizeAt` for reading and to
 * `shapeBoxValueFor` for writing. Both must interpret a mode in the same way, or a written size
 * would be read back as another one.
 */
import { isPrimitiveKind } from '../evaluate/primitives'
import { isPathValue } from '../keys/morph'
import { propertyValueAt } from '../keys/value'
import type { BezierPath, GraphicLayer, GraphicValue } from '../model/types'
import { pathHalfExtent } from '../path/extent'
import { withPoints } from '../path/segments'
import type { ShapeItemKind } from '../shapes/kinds'
import { type ShapeOutlineItem, shapeContentsOutline } from '../shapes/legacy'
import { layerPropertyAt } from './properties'

/** What a drag at a shape's frame changes. */
interface ShapeBox {
  mode: 'size' | 'path' | 'scale' | 'radius'
  paths: readonly string[]
}

interface Found {
  item: ShapeOutlineItem
  parent: ShapeOutlineItem | null
}

/** The first item of a kind, each before those in it. */
export function findShapeItem(
  items: readonly ShapeOutlineItem[],
  isWanted: (kind: ShapeItemKind | null) => boolean,
  parent: ShapeOutlineItem | null = null,
): Found | null {
  for (const item of items) {
    if (isWanted(item.kind)) return { item, parent }
    const inside = findShapeItem(item.items ?? [], isWanted, item)
    if (inside) return inside
  }
  return null
}

function boxOf({ item, parent }: Found): ShapeBox {
  if (item.kind === 'rect' || item.kind === 'ellipse') return { mode: 'size', paths: [`${item.path}/size`] }
  if (item.kind === 'path') return { mode: 'path', paths: [`${item.path}/path`] }
  // Scaling the group is only possible while nothing else enabled is in it, as siblings would be
  // scaled too. At the top there is no parent, so the count is undefined and the outer radius is
  // used.
  const isAlone = parent?.items?.filter(({ enabled }) => enabled).length === 1
  return isAlone
    ? { mode: 'scale', paths: [`${parent!.path}/transform/scale`] }
    : { mode: 'radius', paths: [`${item.path}/outer`] }
}

export function shapeHandleTargets(layer: GraphicLayer) {
  // Layers of other kinds give an empty list, which makes every target null.
  const items = layer.kind === 'shape' ? shapeContentsOutline(layer).items : []
  const primitive = findShapeItem(items, isPrimitiveKind)
  const pathOf = (wanted: ShapeItemKind) => findShapeItem(items, (kind) => kind === wanted)?.item.path ?? null
  return {
    box: primitive && boxOf(primitive),
    primitive: primitive?.item ?? null,
    fill: pathOf('fill'),
    stroke: pathOf('stroke'),
    trim: pathOf('trim'),
  }
}

export function layerValueAt(layer: GraphicLayer, path: string, t: number): GraphicValue | null {
  const leaf = layerPropertyAt(layer, path)
  return leaf && propertyValueAt(leaf, t)
}

/** Width and height of a shape, read where its frame writes them. */
export function shapeBoxSizeAt(
  layer: GraphicLayer,
  box: ShapeBox | null,
  t: number,
): [number, number] | null {
  const value = box && layerValueAt(layer, box.paths[0]!, t)
  if (value === null) return null
  if (isPathValue(value)) return pathHalfExtent(value)
  // An outer radius of 50 is shown as 100 by 100.
  if (box!.mode === 'radius') return [2 * Number(value), 2 * Number(value)]
  // A star in a group is 100 px large: its scale in percent is its size.
  return Array.isArray(value) ? [value[0], value[1]] : null
}

/**
 * Scales about the origin of the path's coordinates, not about the middle of its points.
 */
const stretched = (path: BezierPath, sx: number, sy: number) =>
  withPoints(path, (points) => points.map(([x, y]) => [x * sx, y * sy]))

/** What to write so that a shape gets a size; none where it can't have it. */
export function shapeBoxValueFor(
  layer: GraphicLayer,
  box: ShapeBox | null,
  width: number,
  height: number,
  t: number,
): GraphicValue | null {
  if (!box) return null
  // One radius can't hold two different sides: 80 by 80 gives 40, 80 by 60 gives null.
  if (box.mode === 'radius') return width === height ? width / 2 : null
  if (box.mode !== 'path') return [width, height]
  const path = layerValueAt(layer, box.paths[0]!, t)
  const old = shapeBoxSizeAt(layer, box, t)
  if (!old || !isPathValue(path ?? undefined)) return null
  // A side without extent can't be stretched and keeps factor 1, which also avoids dividing by
  // zero. From [50, 0] to 100 by 30 the factors are 2 and 1.
  const factor = (wanted: number, had: number) => (had > 0 ? wanted / had : 1)
  return stretched(path as BezierPath, factor(width, old[0]), factor(height, old[1]))
}
