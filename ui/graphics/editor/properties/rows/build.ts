/*
 * Turns the property tree of a layer into a flat list of rows whose depth gives the indentation.
 * Each top group goes either to a builder of its own or through the generic walk, which follows
 * the tree as it is. Afterwards the time remap is put in its place, and the text or shape rows are
 * added if the tree gave none. The exported `propertyRowsOf` keeps the result for each layer.
 */
import { keptFor } from '@/common/basics'
import {
  findTimeRemap,
  type GraphicLayer,
  type GraphicProperty,
  isPropertyGroup,
  TIME_REMAP,
  TIME_REMAP_FIELD_SPEC,
} from '@/common/graphics'
import { effectRows, styleRows } from './effects'
import { MASK_FIELDS } from './fields'
import { groupRow, propertyRow } from './leaf'
import { MASK_MODE_OPTIONS } from './options'
import { shapeRows } from './shapes'
import { textRows } from './text'
import type { PropertyRow, PropertyTreeRow } from './types'

type Builder = (layer: GraphicLayer) => PropertyTreeRow[]

/** Groups that are shown in their own way. */
function builderOf({ kind }: GraphicLayer, group: string): Builder | null {
  // Effects and styles are built alike for every kind of layer, while `contents` and `text` count
  // just on a layer of the matching kind and are otherwise walked like any group.
  if (group === 'effects') return effectRows
  if (group === 'styles') return styleRows
  if (group === 'contents' && kind === 'shape') return shapeRows
  if (group === 'text' && kind === 'text') return textRows
  return null
}

/**
 * Matches a value directly inside a mask: `masks/m1/feather` yields `feather`, whereas `masks/m1`
 * and anything deeper yield nothing.
 */
const MASK_VALUE = /^masks\/[^/]+\/([^/]+)$/

/**
 * An empty result leaves the row without an editor of its own. The same goes for a mask value that
 * is missing from `MASK_FIELDS`, whose `field` is then undefined.
 */
function editorOf(path: string): Partial<PropertyRow> {
  const name = MASK_VALUE.exec(path)?.[1]
  if (!name) return {}
  if (name === 'mode') return { paramKind: 'select', options: MASK_MODE_OPTIONS }
  return name === 'inverted' ? { paramKind: 'toggle' } : { field: MASK_FIELDS[name] }
}

/**
 * Walks the tree depth first, so a group stands directly above its children, each one level
 * deeper. An empty group gives no row, but a group whose children give none still keeps its
 * heading.
 */
function genericRows(
  layer: GraphicLayer,
  entry: GraphicProperty,
  path: string,
  depth: number,
): PropertyTreeRow[] {
  if (!isPropertyGroup(entry)) return [propertyRow(layer, entry, { path, depth, ...editorOf(path) })]
  if (entry.children.length === 0) return []
  return [
    groupRow(entry.uid, path, entry.name, depth),
    ...entry.children.flatMap((child) => genericRows(layer, child, `${path}/${child.matchName}`, depth + 1)),
  ]
}

/** Everything of a layer that people can open, as the lines of an indented list. */
export function buildLayerPropertyRows(layer: GraphicLayer): PropertyTreeRow[] {
  const remap = layer.kind === 'precomp' ? findTimeRemap(layer) : null
  const rows = layer.root.children.flatMap((entry) => {
    // Left out here and inserted below, so that it does not appear twice.
    if (entry === remap) return []
    const build = isPropertyGroup(entry) ? builderOf(layer, entry.matchName) : null
    return build ? build(layer) : genericRows(layer, entry, entry.matchName, 0)
  })
  if (remap) {
    // Goes directly behind the last transform row: if that is row 5, the remap becomes row 6.
    // Without transform rows it goes to the end.
    const above = rows.findLastIndex(({ path }) => path.startsWith('transform/'))
    const place = { path: TIME_REMAP, depth: 0, field: TIME_REMAP_FIELD_SPEC }
    rows.splice(above < 0 ? rows.length : above + 1, 0, propertyRow(layer, remap, place))
  }
  // Looks for the heading itself, whose path is exactly the name of the group. It must run after
  // the walk, since it checks the finished rows.
  const isMissing = (group: string) => !rows.some(({ path }) => path === group)
  if (layer.kind === 'text' && isMissing('text')) rows.push(...textRows(layer))
  if (layer.kind === 'shape' && isMissing('contents')) rows.push(...shapeRows(layer))
  return rows
}

/** Kept for each layer: a change of one layer leaves the rows of all others as they are. */
export const propertyRowsOf: (layer: GraphicLayer) => readonly PropertyTreeRow[] =
  keptFor(buildLayerPropertyRows)
