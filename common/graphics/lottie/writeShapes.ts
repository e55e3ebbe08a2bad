/*
 * Turns the contents of a shape layer, or of a group in it, into the format's shapes. writeShapes
 * goes through the active items in order and writeItem writes each, calling writeShapes again for
 * groups. The list grows as it goes, since a fading repeater or a bending item replaces what was
 * written before it. What the format can't hold is added to the shared lost set.
 */
import { type RepeaterCopy, repeaterCopies } from '../evaluate/repeat'
import { isAnimated } from '../keys/value'
import { findGroup, findLeafProperty, leavesOf } from '../model/tree'
import type { BezierPath, FrameRate, GraphicGroup, GraphicValue } from '../model/types'
import { dashesFromJson } from '../path/lists'
import { isActiveItem, itemChildren, itemKind, itemName } from '../shapes/item'
import type { ShapeItemKind } from '../shapes/kinds'
import { list, number, path, writeStops } from './codecs'
import { COPY_VALUES, ITEM_FORMS, TRANSFORM_VALUES } from './items'
import { bentOutlines, isPaint, showsStarts, writtenOutline } from './outlines'
import type { LottieShape } from './types'
import { still, writeValue } from './write'

type Forms = Readonly<Record<string, readonly [string, Parameters<typeof writeValue>[1]]>>

/** All values of a group; `maps` move some of them into the animation's own space. */
export const writeValues = (
  group: GraphicGroup | null,
  forms: Forms,
  fps: FrameRate,
  maps: Readonly<Record<string, (value: GraphicValue) => GraphicValue>> = {},
) =>
  Object.fromEntries(
    Object.entries(forms).flatMap(([name, [key, codec]]) => {
      // A property the group doesn't have leaves its key out instead of writing a default.
      const leaf = findLeafProperty(group, name)
      return leaf ? [[key, writeValue(leaf, codec, fps, maps[name])]] : []
    }),
  )

function choicesOf(item: GraphicGroup, kind: ShapeItemKind) {
  const choices = Object.entries(ITEM_FORMS[kind]!.choices ?? {})
  return Object.fromEntries(
    choices.map(([name, { key, options, asValue }]) => {
      // Choices count from 1: the third option gives 3. An unknown value has index -1, which makes
      // 0 and falls back to 1.
      const place = options.indexOf(String(findLeafProperty(item, name)?.value)) + 1 || 1
      return [key, asValue ? still(place) : place]
    }),
  )
}

function dashesOf(item: GraphicGroup, fps: FrameRate) {
  const dashes = dashesFromJson(findLeafProperty(item, 'dashes')?.value)
  if (dashes.length === 0) return null
  // Without an offset property, writeValue gets null and writes a still 0.
  const offset = findLeafProperty(item, 'dashOffset')
  // The lengths 10, 5, 2 become six entries, named dash, gap, dash1, gap1, dash2, gap2.
  return [
    // An odd list goes on with strokes and gaps exchanged.
    ...(dashes.length % 2 ? [...dashes, ...dashes] : dashes).map((length, at) => ({
      n: at % 2 ? 'g' : 'd',
      // Players list them by their names.
      nm: `${at % 2 ? 'gap' : 'dash'}${at >> 1 || ''}`,
      v: still(length),
    })),
    { n: 'o', nm: 'offset', v: writeValue(offset, ITEM_FORMS.pucker!.values.amount![1], fps) },
  ]
}

/** Stars and polygons can be turned into each other. */
function shownKind(item: GraphicGroup): ShapeItemKind | null {
  // The type property decides over the item's kind, so a star set to polygon is written as a
  // polygon.
  const kind = itemKind(item)
  const type = kind === 'star' || kind === 'polygon' ? findLeafProperty(item, 'type')?.value : null
  return type === 'star' || type === 'polygon' ? type : kind
}

const writePath = (outline: BezierPath, nm: string): LottieShape => ({
  ty: 'sh',
  nm,
  ks: still(path.write(outline)),
})

function writeItem(
  item: GraphicGroup,
  fps: FrameRate,
  lost: Set<string>,
  showsStart: boolean,
): LottieShape[] {
  const kind = shownKind(item)
  const nm = itemName(item)
  if (kind === 'group') {
    const transform = writeValues(findGroup(item, 'transform'), TRANSFORM_VALUES, fps)
    // The group's transform goes last in its list, after all its contents, and showsStart is
    // passed on so that nested items follow the outer decision.
    return [
      { ty: 'gr', nm, it: [...writeShapes(item, false, fps, lost, showsStart), { ty: 'tr', ...transform }] },
    ]
  }
  const form = kind && ITEM_FORMS[kind]
  if (!form) {
    lost.add('mit „Pfade bewegen“ bewegte Formen')
    return []
  }
  // Where starts show, an item with an outline of its own becomes a plain still path and skips the
  // parametric form below.
  const outline = showsStart && writtenOutline(item, kind)
  if (outline) return [writePath(outline, nm)]
  const shape: LottieShape = {
    ty: form.ty,
    nm,
    ...form.fixed,
    ...writeValues(item, form.values, fps),
    ...choicesOf(item, kind),
  }
  if (kind === 'stroke' || kind === 'gstroke') {
    const dashes = dashesOf(item, fps)
    if (dashes) shape.d = dashes
    shape.ml = findLeafProperty(item, 'miterLimit')?.value ?? 4
    const isTapered = ['taperStart', 'taperEnd'].some(
      (name) => Number(findLeafProperty(item, name)?.value) > 0,
    )
    if (isTapered) lost.add('verjüngte Konturen')
  }
  if (kind === 'gfill' || kind === 'gstroke') {
    const stops = findLeafProperty(item, 'stops')
    // Only the resting value of the stops is written; keys on them are just reported as lost.
    const { count, flat } = writeStops(stops?.value ?? '[]')
    shape.g = { p: count, k: still(flat) }
    if (stops?.keys.length) lost.add('bewegte Verlaufsfarben')
  }
  if (kind === 'repeater')
    shape.tr = { ty: 'tr', ...writeValues(findGroup(item, 'transform'), COPY_VALUES, fps) }
  return [shape]
}

/**
 * Each copy repeats all shapes before it, so longer trails stay a plain repeater.
 */
const MOST_WRITTEN_COPIES = 100

/** A trail whose copies lie over each other fades from its other end in players; the topmost first. */
function fadingCopies(item: GraphicGroup): RepeaterCopy[] | null {
  if (itemKind(item) !== 'repeater' || findLeafProperty(item, 'composite')?.value !== 'above') return null
  // The copies are worked out once, at time 0, which holds only if nothing in the repeater moves.
  if (leavesOf(item).some(isAnimated)) return null
  const copies = repeaterCopies(item, 0)
  const fades = copies.some(({ opacity }) => opacity !== copies[0]!.opacity)
  // Without differing opacities the normal repeater does the job. The order is reversed because
  // the topmost copy has to come first.
  return fades && copies.length <= MOST_WRITTEN_COPIES ? copies.toReversed() : null
}

/**
 * Opacity goes from a share to percent, 0.5 to 50. All copies hold the same shape objects, so
 * changing one in place would change it in each copy.
 */
const writeCopy = ({ place, opacity }: RepeaterCopy, nm: string, it: readonly LottieShape[]): LottieShape => {
  const { anchor, position, scale, rotation } = place
  const [a, p, s] = [anchor, position, scale].map((value) => still(list.write(value)))
  const transform = { a, p, s, r: still(number.write(rotation)), o: still(number.write(100 * opacity)) }
  return { ty: 'gr', nm, it: [...it, { ty: 'tr', ...transform }] }
}

/** The contents of a layer or of a group, the topmost first, as the format has them too. */
export function writeShapes(
  container: GraphicGroup,
  top: boolean,
  fps: FrameRate,
  lost: Set<string>,
  showsStart = showsStarts(container),
): LottieShape[] {
  const items = itemChildren(container, top).filter(isActiveItem)
  const write = (item: GraphicGroup) => writeItem(item, fps, lost, showsStart)
  let written: LottieShape[] = []
  // The order matters: each item works on what the earlier ones left in written.
  for (const [i, item] of items.entries()) {
    const before = written
    // Bending needs the items themselves, not their written shapes.
    const earlier = items.slice(0, i)
    const copies = fadingCopies(item)
    const outlines = bentOutlines(earlier, item)
    // The repeater itself isn't written; one group per copy, each with everything before it, takes
    // its place.
    if (copies) written = copies.map((copy) => writeCopy(copy, itemName(item), before))
    else if (outlines) {
      const bent = outlines.map((outline) => writePath(outline, itemName(item)))
      // The bent outlines stand in for the earlier shapes, so the paints among those are written
      // again after them. A path, a fill and a bending item become the bent path, then the fill.
      written = [...bent, ...earlier.filter(isPaint).flatMap(write)]
    } else written = [...before, ...write(item)]
  }
  return written
}
