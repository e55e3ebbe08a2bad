/*
 * Describes the contents of a shape layer as a nested tree of plain records, with values read at
 * one time. For each item paramsOf picks the parameters listed for its kind, transformOf adds what
 * differs from a resting transform, and groups repeat this for the items inside them. Values that
 * are stored as JSON or would be long are turned into a short readable form on the way.
 */
import { hundredths, isRecord, mapValues } from '@/common/basics'
import {
  dashesFromJson,
  findLeafProperty,
  GROUP_TRANSFORM,
  type GraphicGroup,
  type GraphicValue,
  gradientStopsFromJson,
  leavesOf,
  propertyValueAt,
  type ShapeItemKind,
  type ShapeOutlineItem,
  valuesEqual,
} from '@/common/graphics'

/**
 * Works through nested arrays and leaves strings, booleans and records as they are.
 */
export const roundedValue = (value: unknown): unknown => {
  if (typeof value === 'number') return hundredths(value)
  return Array.isArray(value) ? value.map(roundedValue) : value
}

/** What a model may want to know of each kind of content. */
const SHAPE_ITEM_PARAMS: Readonly<Partial<Record<ShapeItemKind, readonly string[]>>> = {
  rect: ['size', 'position', 'roundness'],
  ellipse: ['size', 'position'],
  star: ['points', 'outer', 'inner', 'rotation', 'position'],
  polygon: ['points', 'outer', 'rotation', 'position'],
  fill: ['color', 'opacity'],
  stroke: ['color', 'width', 'opacity', 'dashes'],
  gfill: ['type', 'stops', 'start', 'end', 'opacity'],
  gstroke: ['type', 'stops', 'start', 'end', 'width', 'opacity', 'dashes'],
  trim: ['start', 'end', 'offset', 'mode'],
  repeater: ['copies', 'offset', 'composite'],
  offset: ['amount'],
  pucker: ['amount'],
  roundCorners: ['radius'],
  zigzag: ['size', 'ridges', 'points'],
  twist: ['angle', 'center'],
  wiggle: ['size', 'detail', 'wigglesPerSecond'],
  merge: ['mode'],
}

function formatItemParam(name: string, value: GraphicValue): unknown {
  if (name === 'stops')
    return gradientStopsFromJson(value).map((stop) => mapValues(stop, (part) => roundedValue(part)))
  if (name === 'dashes') return dashesFromJson(value).map(hundredths)
  // An outline is told by its number of points and whether it is closed; the coordinates
  // themselves are left out to keep the answer short.
  if (isRecord(value) && Array.isArray(value.vertices))
    return { vertices: value.vertices.length, closed: value.closed }
  return roundedValue(value)
}

function paramsOf(node: GraphicGroup, names: readonly string[], t: number) {
  const entries = names.flatMap((name) => {
    const leaf = findLeafProperty(node, name)
    // A name that the node doesn't have is skipped, so one list can serve nodes that lack some
    // parameter.
    if (!leaf) return []
    const value = formatItemParam(name, propertyValueAt(leaf, t))
    // An empty dash list means a solid stroke and isn't worth a field. The cast holds because
    // formatItemParam returns an array for dashes.
    return name === 'dashes' && (value as unknown[]).length === 0 ? [] : [[name, value]]
  })
  return Object.fromEntries(entries)
}

function transformOf(node: GraphicGroup, kind: ShapeItemKind | null, t: number) {
  const group = node.children.find((child) => child.matchName === 'transform')
  if (!group || !('children' in group)) return {}
  // Values equal to the default are left out unless they have keyframes, since a moving value may
  // just pass through its default at t. A repeater tells all of them, because its transform is the
  // step from copy to copy.
  const told = leavesOf(group).filter(
    (leaf) =>
      kind === 'repeater' ||
      leaf.keys.length > 0 ||
      !valuesEqual(propertyValueAt(leaf, t), GROUP_TRANSFORM[leaf.matchName]),
  )
  const names = told.map(({ matchName }) => matchName)
  return names.length > 0 ? { transform: paramsOf(group, names, t) } : {}
}

/** One part of a shape, with all in it; its path is what commands take. */
export function describeShapeItem(
  { id, kind, name, path, enabled, node, items }: ShapeOutlineItem,
  t: number,
): Record<string, unknown> {
  // Only a path item has an outline of its own; its point count and closed flag are spread right
  // into the item.
  const outline = kind === 'path' ? findLeafProperty(node, 'path') : null
  // Kinds missing from SHAPE_ITEM_PARAMS, and items without a kind, get no parameters but still
  // tell their transform and children.
  return {
    id,
    kind,
    name,
    path,
    ...(!enabled && { enabled }),
    ...paramsOf(node, (kind && SHAPE_ITEM_PARAMS[kind]) ?? [], t),
    ...(outline && (formatItemParam('path', propertyValueAt(outline, t)) as object)),
    ...transformOf(node, kind, t),
    ...(items && { items: items.map((item) => describeShapeItem(item, t)) }),
  }
}
