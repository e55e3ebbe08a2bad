/*
 * Builds a shape layer from a shape clip in two passes. Size, fill, stroke and trim are first
 * written as plain values into contents of the older layout; these are then migrated into groups
 * of items, where further paths, trims, paint lists, gradients, dashes and copies are worked in.
 * The steps hand on a changed copy of the contents, so each has to start from the result of the
 * one before. Strokes stay in the first group, while fills may sit in a second.
 */
import { makeGraphicLayer } from '../layers/create'
import { findGroup, findLeafProperty, mapLeaves, replaceChild, withFreshIds } from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicValue } from '../model/types'
import { isShapeItem, itemKind, makeShapeItem, newShapeItemId } from '../shapes/item'
import { SHAPE_KINDS, type ShapeItemKind } from '../shapes/kinds'
import { contentsOf, withContents, withMigratedContents } from '../shapes/legacy'
import { analyseShape, type ShapeAnalysis } from './analysis'
import { type AnimatedValue, type Channel, channelOf, constant, productOf } from './channels'
import { animatedBy, type Conversion, placed, withValue } from './layer'
import { type ClipOutline, outlineOf } from './outline'
import { capOf, type GraphicPaint, joinOf } from './paints'
import { shapeOf, shapePropsOf } from './shapeProps'
import { uniformScale } from './textLayer'

type Items = readonly GraphicGroup[]

/**
 * Asserts that the kind is known, so callers have to filter with isShapeItem first.
 */
const isPaint = (item: GraphicGroup) => SHAPE_KINDS[itemKind(item)!].family === 'paint'

/** The items of one group in a layer's contents changed; the first group holds the shape. */
function changeItems(contents: GraphicGroup, index: number, change: (items: Items) => Items): GraphicGroup {
  const group = contents.children[index] as GraphicGroup
  const old = findGroup(group, 'items')!
  // Children that are no shape items are dropped here, so change sees items alone and its result
  // becomes the whole list.
  const items = { ...old, children: change(old.children.filter(isShapeItem)) }
  return replaceChild(contents, index, replaceChild(group, group.children.indexOf(old), items))
}

const withParam = (item: GraphicGroup, name: string, value: AnimatedValue | GraphicValue): GraphicGroup =>
  withValue({ root: item }, name, value).root

const paintItem = (kind: 'fill' | 'stroke', { grad, params }: GraphicPaint): GraphicGroup =>
  makeShapeItem(grad ? `g${kind}` : kind, { params: { ...params, ...grad } })

/** The same paint with a gradient instead of its colour. */
function withGradient(item: GraphicGroup, grad: NonNullable<GraphicPaint['grad']>): GraphicGroup {
  const kind: ShapeItemKind = itemKind(item) === 'stroke' ? 'gstroke' : 'gfill'
  // The new item keeps the old one's matchName, which is its id, and so takes its place.
  const next = makeShapeItem(kind, { id: item.matchName, params: { ...grad } })
  // Params that the plain paint has too are carried over from the old item, so values and keys
  // already set survive; what belongs to the gradient alone comes from grad.
  const shared = new Set(Object.keys(SHAPE_KINDS[kind === 'gfill' ? 'fill' : 'stroke'].params))
  return mapLeaves(next, (leaf) =>
    shared.has(leaf.matchName) ? (findLeafProperty(item, leaf.matchName) ?? leaf) : leaf,
  )
}

const changeKind = (
  contents: GraphicGroup,
  index: number,
  kind: ShapeItemKind,
  change: (item: GraphicGroup) => GraphicGroup,
) =>
  changeItems(contents, index, (items) =>
    items.map((item) => (itemKind(item) === kind ? change(item) : item)),
  )

/**
 * The copy ends up in the same contents as its original, so it needs an id of its own in matchName
 * besides the fresh ids within.
 */
const copyOfItem = (item: GraphicGroup): GraphicGroup => ({
  ...withFreshIds(item),
  matchName: newShapeItemId(),
})

/**
 * Has to be asked again after addTrims, which can turn one group into two and so move the fills
 * from index 0 to 1.
 */
const indexOfFillGroup = (contents: GraphicGroup) => (contents.children.length > 1 ? 1 : 0)

function addTrims(
  contents: GraphicGroup,
  conversion: Conversion,
  { extraTrims }: ShapeAnalysis,
): GraphicGroup {
  const { clip } = conversion
  let next = contents
  if (indexOfFillGroup(contents) === 0) {
    // Trims shorten everything beside them, and a fill keeps its whole shape.
    const items = findGroup(contents.children[0] as GraphicGroup, 'items')!.children.filter(isShapeItem)
    const fills = items.filter((item) => ['fill', 'gfill'].includes(itemKind(item)!))
    const shapes = items.filter((item) => SHAPE_KINDS[itemKind(item)!].family === 'shape')
    // The first group loses its fills and keeps shapes, strokes and any trim; the group appended
    // below gets copies of the shapes with the original fills, out of reach of the trims.
    next = changeItems(next, 0, () => items.filter((item) => !fills.includes(item)))
    const group = makeShapeItem('group', { items: [...shapes.map(copyOfItem), ...fills] })
    next = { ...next, children: [...next.children, group] }
  }
  // Entry 0 of trimPathsArray belongs to the main trim, so the first extra one, at place 0, reads
  // its keyframes under trimPathsArray.1.
  const trims = (extraTrims ?? []).map(({ start = 0, end = 100 }, place) => {
    const at = (name: string, value: number) =>
      animatedBy(conversion, [channelOf(clip, `trimPathsArray.${place + 1}.${name}`, value)])
    return withParam(withParam(makeShapeItem('trim'), 'start', at('start', start)), 'end', at('end', end))
  })
  return changeItems(next, 0, (items) => {
    const known = items.findIndex((item) => itemKind(item) === 'trim')
    const paint = items.findIndex(isPaint)
    // New trims go right behind the first one there is, else before the first paint, else to the
    // end. In path, trim, stroke the known trim is at 1, so they are inserted at 2 and the stroke
    // still follows them.
    const place = known >= 0 ? known + 1 : paint >= 0 ? paint : items.length
    return items.toSpliced(place, 0, ...trims)
  })
}

function addPaths(contents: GraphicGroup, { more }: ClipOutline): GraphicGroup {
  if (more.length === 0) return contents
  // Every group gets the further paths, right behind its first item, so that strokes and fills in
  // separate groups show the same outline.
  return contents.children.reduce<GraphicGroup>(
    (next, _, index) =>
      changeItems(next, index, ([first, ...rest]) => [
        first!,
        ...more.map((path) => makeShapeItem('path', { params: { path } })),
        ...rest,
      ]),
    contents,
  )
}

function withDetails(
  contents: GraphicGroup,
  conversion: Conversion,
  outline: ClipOutline,
  analysis: ShapeAnalysis,
): GraphicGroup {
  const { clip } = conversion
  const { lists, fillGradient, strokeGradient, dashes, repeater } = analysis
  const { stroke } = shapePropsOf(clip)
  let next = addPaths(contents, outline)
  // Goes before the gradient step, since changeKind looks for the kind 'stroke' and no longer
  // finds an item that has become a 'gstroke'.
  if (stroke) next = changeKind(next, 0, 'stroke', (item) => withParam(item, 'join', joinOf(stroke)))
  if (analysis.extraTrims && analysis.hasActiveExtraTrims) next = addTrims(next, conversion, analysis)
  const fillsAt = indexOfFillGroup(next)
  if (lists) {
    // A clip names its lowest paint first, a graphic its topmost.
    const strokes = lists.strokes.map((paint) => paintItem('stroke', paint)).toReversed()
    const fills = lists.fills.map((paint) => paintItem('fill', paint)).toReversed()
    const replaced = (paints: Items) => (items: Items) => [
      ...items.filter((item) => !isPaint(item)),
      ...paints,
    ]
    // With one group, strokes come before fills and so lie on top; with two, each group gets its
    // own paints. Old paints are dropped in either case.
    next = changeItems(next, 0, replaced(fillsAt ? strokes : [...strokes, ...fills]))
    if (fillsAt) next = changeItems(next, fillsAt, replaced(fills))
  }
  if (fillGradient) next = changeKind(next, fillsAt, 'fill', (item) => withGradient(item, fillGradient))
  // Dashes are set while the item is still a 'stroke'; the gradient below then takes over the
  // params that both kinds share.
  if (dashes)
    next = changeKind(next, 0, 'stroke', (item) =>
      withParam(withParam(item, 'dashes', dashes.dashes), 'dashOffset', dashes.dashOffset),
    )
  if (strokeGradient) next = changeKind(next, 0, 'stroke', (item) => withGradient(item, strokeGradient))
  if (analysis.movesRoundness) {
    const channel = channelOf(clip, 'shape.roundness', shapeOf(clip).roundness ?? 0)
    const radius = animatedBy(conversion, [channel])
    next = changeKind(next, 0, 'rect', (item) => withParam(item, 'roundness', radius))
  }
  if (!repeater) return next
  const copies = makeShapeItem('repeater', { params: { ...repeater, composite: 'above' } })
  return { ...next, children: [...next.children, copies] }
}

/**
 * A stretch of 0 counts as 100, just like a missing or unreadable one.
 */
const orFull = (percent: unknown) => Number(percent) || 100

/** A shape clip as a shape layer; none for one that has no outline. */
export function shapeLayerOf(conversion: Conversion): GraphicLayer | null {
  const { clip, comp, gauge } = conversion
  const props = shapePropsOf(clip)
  const analysis = analyseShape(clip)
  const outline = outlineOf(clip, analysis)
  if (!outline) return null
  const { fill = { type: 'solid' }, stroke, trimPaths } = props

  // The keys are paths below 'contents' in the older layout; all of them are written in one go
  // further down.
  const values: Record<string, AnimatedValue | GraphicValue> = { size: animatedBy(conversion, outline.size) }
  const isFilled = !outline.isOpen && fill?.type && fill.type !== 'none'
  const stops = fill?.gradient?.stops ?? fill?.stops
  // A gradient fill takes the colour of its first stop, and white stands in where there is none.
  values['fill/color'] = (fill?.type === 'solid' ? fill.color : stops?.[0]?.color) ?? '#ffffff'
  const fillOpacity = channelOf(clip, 'fill.opacity', fill?.opacity ?? 100)
  // A shape without a fill, or with an open outline, keeps its fill item at opacity 0, so later
  // steps still find it.
  values['fill/opacity'] = animatedBy(conversion, [isFilled ? fillOpacity : constant(0)])
  if (stroke) {
    values['stroke/color'] = stroke.color ?? '#ffffff'
    values['stroke/cap'] = capOf(stroke)
    values['stroke/width'] = animatedBy(conversion, [channelOf(clip, 'stroke.width', stroke.width || 2)])
  }
  if (analysis.isTrimmed) {
    const trim = trimPaths ?? props.trimPathsArray?.[0] ?? {}
    // A later end goes the other way round here.
    const base = outline.startsOnTop ? -90 : 0
    const channels = {
      start: channelOf(clip, 'trimPaths.start', trim.start ?? 0),
      end: channelOf(clip, 'trimPaths.end', trim.end ?? 100),
      offset: channelOf(clip, 'trimPaths.offset', trim.offset ?? 0, { base, factor: -1 }),
    }
    for (const [name, channel] of Object.entries(channels))
      values[`trim/${name}`] = animatedBy(conversion, [channel])
  }

  const name = clip.title || clip.name
  // The older layout is asked for because the paths collected above, such as fill/color, belong to
  // it.
  const plain = makeGraphicLayer('shape', {
    comp,
    source: { shape: outline.shape },
    legacyContents: true,
    ...(name && { name }),
  })
  const painted = Object.entries(values).reduce(
    (layer, [path, value]) => withValue(layer, `contents/${path}`, value),
    plain,
  )
  // Must come after the values are written and before withDetails, which expects groups with
  // items.
  const layer = withMigratedContents(painted)
  const contents = withDetails(contentsOf(layer)!, conversion, outline, analysis)
  // A shape is scaled as every clip, and stretched besides.
  const [across, up] = uniformScale(clip)
  // Multiplies two channels, either of which may be keyed: scale 50 with scaleX 200 gives 50 * 2 =
  // 100, and flipH makes it -100.
  const stretched = (scale: Channel, key: 'scaleX' | 'scaleY') =>
    productOf(scale, channelOf(clip, key, orFull(props[key]), { factor: 1 / 100 }), comp.fps)
  return placed(withContents(layer, contents), conversion, {
    anchor: [channelOf(clip, 'anchorX', props.anchorX ?? 0), channelOf(clip, 'anchorY', props.anchorY ?? 0)],
    scale: [stretched(across, 'scaleX'), stretched(up, 'scaleY')],
    opacityFactor: gauge,
  })
}
