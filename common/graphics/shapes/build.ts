/*
 * Builds the item tree for a shape given by a short description, and puts existing values, keys
 * and expressions into it. Each item is first made with its defaults, then the moved leaves
 * replace single values. The result is one group with shape, stroke and fill, or two groups when
 * only the stroke is to be trimmed. With a layer id all identifiers derive from it, so building
 * twice gives the same ones; without it they are new each time.
 */
import { getOrMake } from '@/common/basics'
import { makePropertyGroup, updatePropertyAt } from '../model/tree'
import type { GraphicGroup, GraphicLeaf, GraphicValue, ShapeDescription } from '../model/types'
import { primitiveToPath } from '../path/primitives'
import { linkCopy } from './copies'
import { makeShapeItem, newShapeItemId } from './item'
import type { ShapeItemKind } from './kinds'

type Moved = Pick<GraphicLeaf, 'value' | 'keys' | 'expression'>

/** Values, with their keys, that built contents take over; named as the older contents named them. */
type MovedLeaves = Readonly<Record<string, Moved | null | undefined>>

interface BuildOptions {
  /** Gives fixed identifiers, so that the same layer always gets the same contents. */
  layerId?: string
  moved?: MovedLeaves
  /** Shortens the stroke only; the fill keeps the whole shape. */
  trim?: boolean
}

/**
 * Replaces value and keys of the leaf at the path, and its expression only if the moved one has
 * one. Null or undefined leaves the item with its defaults.
 */
const takeOver = (item: GraphicGroup, path: string, moved: Moved | null | undefined): GraphicGroup =>
  moved
    ? updatePropertyAt({ root: item }, path, (leaf) => ({
        ...leaf,
        value: moved.value,
        keys: moved.keys,
        ...(moved.expression && { expression: moved.expression }),
      })).root
    : item

/** Keys of a copy are keys of their own. */
const copyOf = (moved: Moved | null | undefined) =>
  moved && { ...moved, keys: moved.keys.map((key) => ({ ...key, id: `${key.id}_2` })) }

/**
 * The same name serves both sides: for "stroke" and "width" it reads moved["stroke/width"] and
 * writes to "width" of the item.
 */
const takeOverAll = (item: GraphicGroup, moved: MovedLeaves, from: string, params: readonly string[]) =>
  params.reduce((next, param) => takeOver(next, param, moved[`${from}/${param}`]), item)

type Above = readonly string[]
type Params = Record<string, GraphicValue>

/** Builds the shape, paints and groups that a simple description stands for. */
export function buildShapeContents(shape: ShapeDescription, options: BuildOptions = {}): GraphicGroup {
  const { layerId, moved = {}, trim = false } = options

  // The ids in "above" are those of the groups around the item, outermost first. They must match
  // where the item really ends up, because its uid is derived from that path.
  const make = (
    kind: ShapeItemKind,
    role: string,
    above: Above,
    params: Params = {},
    items: readonly GraphicGroup[] = [],
  ) => {
    const id = idOf(role)
    // For layer L1 and a shape in the main group this gives "contents/sh_L1_g/items/sh_L1_s".
    const path = ['contents', [...above, id].join('/items/')].join('/')
    return makeShapeItem(kind, {
      id,
      params,
      items,
      uidBase: layerId === undefined ? undefined : `${layerId}:${path}`,
    })
  }
  // Children are made before their group but need its id for their path. Remembering the id by
  // role gives both the same one, even when it is newly generated.
  const ids = new Map<string, string>()
  const idOf = (role: string) =>
    getOrMake(ids, role, () => (layerId === undefined ? newShapeItemId() : `sh_${layerId}_${role}`))

  // Used only for shapes that turn into a fixed path. These take the size as it stands, without
  // its keys; the other shapes take over the keys too.
  const size = (moved.size?.value ?? [200, 200]) as readonly number[]
  const makeShape = (above: Above, copy = ''): GraphicGroup => {
    // The suffix keeps the roles apart, and with them the ids, when the shape is built a second
    // time for the fill.
    const role = `s${copy}`
    const movedSize = copy ? copyOf(moved.size) : moved.size
    if (shape.type === 'rect' || shape.type === 'ellipse') {
      // A negative roundness becomes 0, and 0 is not passed on, as it is the default of the item
      // anyway.
      const roundness = shape.type === 'rect' ? Math.max(0, shape.roundness ?? 0) : undefined
      const params: Params = { size: [200, 200], ...(roundness && { roundness }) }
      return takeOver(make(shape.type, role, above, params), 'size', movedSize)
    }
    // Stars and polygons have radii but no size, so a group around them carries the size as its
    // scale, including any keys. A size of [300, 100] becomes a scale of 300 by 100 percent.
    if (shape.type === 'star' || shape.type === 'polygon') {
      const around = `sg${copy}`
      const params: Params = { points: shape.points ?? 5, outer: 50 }
      // The ratio is taken of the outer radius: the default of 0.5 gives 25.
      if (shape.type === 'star') params.inner = 50 * (shape.innerRatio ?? 0.5)
      // An outer radius of 50 is 100 px wide, so the scale in percent is the size in pixels.
      const item = make(shape.type, role, [...above, idOf(around)], params)
      const group = make('group', around, above, { 'transform/scale': [200, 200] }, [item])
      return takeOver(group, 'transform/scale', movedSize)
    }
    return make('path', role, above, { path: primitiveToPath(shape, size) })
  }
  const makeFill = (above: Above) =>
    takeOverAll(make('fill', 'f', above), moved, 'fill', ['color', 'opacity'])
  // Starts at width 0 instead of the 2 of a new stroke item, so a shape without a stored width
  // gets no visible stroke.
  const makeStroke = (above: Above) =>
    takeOverAll(make('stroke', 'k', above, { width: 0 }), moved, 'stroke', [
      'color',
      'width',
      'opacity',
      'cap',
    ])

  const inGroup: Above = [idOf('g')]
  const source = makeShape(inGroup)
  const groups: GraphicGroup[] = []
  // The trim item sits in the stroke's group, so the fill needs a group and a shape of its own.
  // That shape is linked to the first one, so that both can change together.
  if (trim) {
    const trimItem = takeOverAll(make('trim', 't', inGroup), moved, 'trim', ['start', 'end', 'offset'])
    const inFill: Above = [idOf('gf')]
    const copy = linkCopy(makeShape(inFill, '2'), source, layerId !== undefined)
    groups.push(
      make('group', 'g', [], {}, [source, trimItem, makeStroke(inGroup)]),
      make('group', 'gf', [], {}, [copy, makeFill(inFill)]),
    )
  } else groups.push(make('group', 'g', [], {}, [source, makeStroke(inGroup), makeFill(inGroup)]))
  return makePropertyGroup('contents', 'Inhalt', groups, layerId && `${layerId}:contents`)
}

export interface ShapeSpec {
  shape: ShapeDescription
  size?: readonly number[]
  position?: readonly number[]
  fill?: { color?: string; opacity?: number }
  stroke?: { color?: string; width?: number; opacity?: number }
}

/**
 * No value gives null, which takeOver skips, so the default of the item stays.
 */
const valueLeaf = (value: GraphicValue | undefined): Moved | null =>
  value === undefined ? null : { value, keys: [] }

export const leavesOfSpec = ({ size, fill, stroke }: Omit<ShapeSpec, 'shape'>): MovedLeaves => ({
  size: valueLeaf(size),
  'fill/color': valueLeaf(fill?.color),
  'fill/opacity': valueLeaf(fill?.opacity),
  'stroke/color': valueLeaf(stroke?.color),
  'stroke/width': valueLeaf(stroke?.width),
  'stroke/opacity': valueLeaf(stroke?.opacity),
})

/** One drawn shape with its paints, ready to join the contents of a layer. */
export function shapeItemFromSpec(spec: ShapeSpec): GraphicGroup {
  // Without trim the contents hold exactly one group, so the first child is the whole shape.
  const contents = buildShapeContents(spec.shape, { moved: leavesOfSpec(spec) })
  const group = contents.children[0] as GraphicGroup
  const { position } = spec
  if (!position) return group
  // The position goes to the group, which moves the shape along with its paints.
  return updatePropertyAt({ root: group }, 'transform/position', (leaf) => ({ ...leaf, value: position }))
    .root
}
