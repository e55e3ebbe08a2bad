/*
 * Leads from a stored item path to the path being edited, and from a point in the composition to
 * the item path to store. Both directions multiply the transforms of the groups from the outside
 * in, so a shape is edited where it was hit. The first yields a matrix into the viewport, the
 * second works in composition pixels and writes its find to the view store.
 */
import {
  type BezierPath,
  type CompFrame,
  contentsOf,
  findGroup,
  findItem,
  findLayer,
  findLeafProperty,
  type GraphicCompBody,
  type GraphicGroup,
  type GraphicLayer,
  groupTransformMatrix,
  isPathValue,
  itemChildren,
  itemIdsOfPath,
  itemKind,
  itemPathOf,
  layerWorldMatrix,
  type Mat3,
  mat3InvertAffine,
  mat3Multiply,
  mat3TransformPoint,
  matrixMaxScale,
  propertyValueAt,
  SHAPE_KINDS,
  type Vec2,
  withMigratedContents,
} from '@/common/graphics'
import { flattenBezierPath, hitTestLayers, nearPolyline, pointInPaths, type ViewPlace } from '../../hit'
import { graphicViewStore } from '../../view'

/**
 * Null both for an item without such a property and for a value that is no path at this time.
 */
const pathAt = (item: GraphicGroup, t: number): BezierPath | null => {
  const leaf = findLeafProperty(item, 'path')
  const value = leaf ? propertyValueAt(leaf, t) : undefined
  return isPathValue(value) ? value : null
}

const MASKS = 'masks/'

/** The path item or mask that is being edited, with its way to the viewport; none when it is gone or no path any more. */
export function resolveEditedPath(
  comp: GraphicCompBody,
  layer: GraphicLayer,
  itemPath: string,
  t: number,
  { zoom, pan }: ViewPlace,
) {
  // The layer's own transform applies first, then zoom and pan. With zoom 2 and pan [10, 20], the
  // composition point [100, 0] lands at [210, 20].
  const onScreen = mat3Multiply(
    [zoom, 0, pan[0], 0, zoom, pan[1], 0, 0, 1],
    layerWorldMatrix(comp, layer.id, t),
  )
  if (itemPath.startsWith(MASKS)) {
    // Masks lie directly in the space of the layer, so no group transform comes in between.
    const mask = findGroup(findGroup(layer.root, 'masks'), itemPath.slice(MASKS.length))
    const path = mask && pathAt(mask, t)
    return path ? { path, matrix: onScreen } : null
  }
  const contents = layer.kind === 'shape' ? contentsOf(withMigratedContents(layer)) : null
  const ids = itemIdsOfPath(itemPath)
  const item = contents && ids && findItem(contents, ids)
  if (!item || itemKind(item) !== 'path') return null
  const path = pathAt(item, t)
  if (!path) return null
  let matrix = onScreen
  // Visits each group above the item, the outermost first: for three ids these are the prefixes of
  // length 1 and 2. Each matrix is multiplied on the right, so that the innermost group applies
  // first to a point.
  for (const depth of ids.slice(0, -1).keys()) {
    const group = findItem(contents, ids.slice(0, depth + 1))
    if (!group || itemKind(group) !== 'group') return null
    matrix = mat3Multiply(matrix, groupTransformMatrix(group, t))
  }
  return { path, matrix }
}

interface FoundItem {
  ids: readonly string[]
  item: GraphicGroup
  /** From the item to the composition. */
  matrix: Mat3
}

/** Every shape of the contents, each group's where the group stands. */
function shapesOf(contents: GraphicGroup, world: Mat3, t: number): FoundItem[] {
  // Flattens the tree in its order, carrying the ids and the matrix down. Groups themselves are
  // not listed, and neither are items of other families.
  const walk = (items: readonly GraphicGroup[], above: readonly string[], matrix: Mat3): FoundItem[] =>
    items.flatMap((item) => {
      const kind = itemKind(item)
      const ids = [...above, item.matchName]
      if (kind === 'group')
        return walk(itemChildren(item, false), ids, mat3Multiply(matrix, groupTransformMatrix(item, t)))
      return kind && SHAPE_KINDS[kind].family === 'shape' ? [{ ids, item, matrix }] : []
    })
  return walk(itemChildren(contents, true), [], world)
}

function isHit({ item, matrix }: FoundItem, point: Vec2, t: number, tolerance: number): boolean {
  const path = itemKind(item) === 'path' ? pathAt(item, t) : null
  // The point is brought into the space of the item instead of the path into that of the
  // composition. The tolerance has to follow: 6 pixels at a scale of 2 are 3 units. A closed path
  // is also hit inside, an open one only near its line.
  const inverse = mat3InvertAffine(matrix)
  if (!path || !inverse || path.vertices.length < 2) return false
  const own = mat3TransformPoint(inverse, point)
  return (
    nearPolyline(flattenBezierPath(path), own, tolerance / matrixMaxScale(matrix)) ||
    (path.closed && pointInPaths([path], own, 'nonzero'))
  )
}

interface PathEntry {
  frame: CompFrame
  comp: GraphicCompBody
  pt: Vec2
  time: number
  /** Pixels of the composition. */
  tolerance: number
  exclude: ReadonlySet<string>
}

/** Begins to edit the path under a point; answers whether there was one. */
export function enterPathEdit({ frame, comp, pt, time, tolerance, exclude }: PathEntry): boolean {
  const layer = findLayer(comp, hitTestLayers(frame, pt, { tolerance, exclude }))
  const contents = layer?.kind === 'shape' && contentsOf(withMigratedContents(layer))
  if (!layer || !contents) return false
  const shapes = shapesOf(contents, layerWorldMatrix(comp, layer.id, time), time)
  // Only path items can be hit, so a press on another kind of shape falls back to the first shape
  // of the layer. If that one is no path, no editing begins.
  const found = shapes.find((shape) => isHit(shape, pt, time, tolerance)) ?? shapes[0]
  if (!found || itemKind(found.item) !== 'path') return false
  // Selection and edited path are set in one go, because usePathEditTarget drops an edit whose
  // layer is not selected.
  graphicViewStore.set({
    selectedLayerIds: [layer.id],
    editingPath: { layerId: layer.id, itemPath: itemPathOf(found.ids) },
  })
  return true
}
