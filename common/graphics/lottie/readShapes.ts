/*
 * Reads a list of Lottie shapes into the groups of a shape layer, going down into nested groups by
 * recursion. A table of forms says which kind a stored shape becomes and where its values and
 * choices stand. Choices, dashes and gradient stops go in as parameters when an item is made, and
 * values that may be animated are then written over its leaves. Shapes of unknown kinds are
 * skipped and noted in the caller's set.
 */
import { updatePropertyAt } from '../model/tree'
import type { FrameRate, GraphicGroup, GraphicValue } from '../model/types'
import { makeShapeItem } from '../shapes/item'
import type { ShapeItemKind } from '../shapes/kinds'
import type { AnimatedValue } from '../timeline/channels'
import { type Codec, readStops } from './codecs'
import { withEnds } from './ends'
import { COPY_VALUES, ITEM_FORMS, TRANSFORM_VALUES } from './items'
import { readOutline, showStarts } from './outlines'
import { readPlace, readValue } from './read'
import type { LottieShape, LottieValue } from './types'

type Stored = Readonly<Record<string, unknown>>
/**
 * From the name of a property here to its key in the stored record and the codec that reads it.
 */
type Forms = Readonly<Record<string, readonly [string, Codec]>>

/**
 * Places can be stored with a separate value for each axis, each with its own keyframes.
 */
const isSplit = (value: unknown): value is { x: LottieValue; y: LottieValue } =>
  typeof value === 'object' && value !== null && 'x' in value && 'y' in value

const valueIn = (stored: unknown, codec: Codec, fps: FrameRate): AnimatedValue | null =>
  isSplit(stored)
    ? readPlace(stored.x, stored.y, fps)
    : readValue(stored as LottieValue | undefined, codec, fps)

/** A group with everything that the stored record says about its values. */
export const withStored = (
  group: GraphicGroup,
  above: string,
  stored: Stored,
  forms: Forms,
  fps: FrameRate,
): GraphicGroup =>
  Object.entries(forms).reduce((next, [name, [key, codec]]) => {
    const value = valueIn(stored[key], codec, fps)
    // A value that is missing or can't be read leaves the leaf with what it was made with.
    return value
      ? updatePropertyAt({ root: next }, `${above}${name}`, (leaf) => ({ ...leaf, ...value })).root
      : next
  }, group)

const formOf = ({ ty, sy }: LottieShape) => {
  const kinds = Object.entries(ITEM_FORMS) as [
    ShapeItemKind,
    NonNullable<(typeof ITEM_FORMS)[ShapeItemKind]>,
  ][]
  // Some kinds share a `ty` and differ by `sy`, where a missing one counts as 1.
  return kinds.find(([, form]) => form.ty === ty && (!form.fixed || form.fixed.sy === (sy ?? 1)))
}

/**
 * Takes a bare number as well as one wrapped in a value, and 1 if there is none.
 */
const numberIn = (stored: unknown) =>
  Number(typeof stored === 'object' && stored ? ((stored as LottieValue).k ?? 1) : (stored ?? 1))

interface Dash {
  n?: string
  v?: LottieValue
}

function paramsOf(shape: LottieShape, kind: ShapeItemKind, lost: Set<string>): Record<string, GraphicValue> {
  const params: Record<string, GraphicValue> = {}
  for (const [name, { key, options }] of Object.entries(ITEM_FORMS[kind]!.choices ?? {}))
    params[name] = options[numberIn(shape[key]) - 1] || options.find(Boolean)!
  const dashes = shape.d
  // `d` is a list only for dashes; other shapes may keep a plain number there. The offset, marked
  // "o", is left out of the lengths and read as a value of its own in `readItem`.
  if (Array.isArray(dashes)) {
    const lengths = (dashes as Dash[]).filter(({ n }) => n !== 'o').map(({ v }) => Math.max(0, numberIn(v)))
    params.dashes = JSON.stringify(lengths)
  }
  if (shape.ml !== undefined && 'ml' in shape && typeof shape.ml === 'number') params.miterLimit = shape.ml
  const colours = shape.g as { p?: number; k?: LottieValue } | undefined
  if (colours) {
    // Stops can't move here, so the first keyframe stands for all. A single keyframe loses nothing
    // and isn't noted.
    const moving = colours.k?.a === 1 ? (colours.k.k as { s?: unknown }[]) : []
    if (moving.length > 1) lost.add('bewegte Verlaufsfarben')
    const first = moving.length > 0 ? moving[0]!.s : colours.k?.k
    params.stops = readStops(first, Number(colours.p) || 0)
  }
  return params
}

/**
 * Gives a list so that a shape can also yield nothing.
 */
function readItem(
  stored: LottieShape,
  fps: FrameRate,
  lost: Set<string>,
  showsStart: boolean,
): GraphicGroup[] {
  const shape =
    'closed' in stored ? { ...stored, ks: withEnds(stored.ks as LottieValue, stored.closed) } : stored
  const name = shape.nm || undefined
  if (shape.ty === 'gr') {
    const items = readShapes(shape.it ?? [], fps, lost, showsStart)
    // A group's transform is one of its own entries. It is applied here, which is why meeting it
    // again as an item isn't noted as a loss.
    const transform = shape.it?.find(({ ty }) => ty === 'tr') ?? {}
    return [
      withStored(makeShapeItem('group', { name, items }), 'transform/', transform, TRANSFORM_VALUES, fps),
    ]
  }
  const found = formOf(shape)
  if (!found) {
    if (shape.ty !== 'tr') lost.add(`Formen der Art „${shape.ty}“`)
    return []
  }
  const [kind, { values }] = found
  // What is only put together is painted together anyway, with its holes.
  if (kind === 'merge' && numberIn(shape.mm) === 1) return []
  let item = withStored(
    makeShapeItem(kind, { name, params: paramsOf(shape, kind, lost) }),
    '',
    shape,
    values,
    fps,
  )
  const offset = Array.isArray(shape.d) ? (shape.d as Dash[]).find(({ n }) => n === 'o') : undefined
  // The offset may be animated, so it goes to a leaf instead of the parameters. The small record
  // and form let `withStored` do it.
  if (offset)
    item = withStored(item, '', { v: offset.v }, { dashOffset: ['v', COPY_VALUES.rotation[1]] }, fps)
  if (kind === 'repeater') item = withStored(item, 'transform/', (shape.tr ?? {}) as Stored, COPY_VALUES, fps)
  return [showsStart ? readOutline(item, kind, shape) : item]
}

export const readShapes = (
  shapes: readonly LottieShape[],
  fps: FrameRate,
  lost: Set<string>,
  showsStart = showStarts(shapes),
): GraphicGroup[] => shapes.filter(({ hd }) => !hd).flatMap((shape) => readItem(shape, fps, lost, showsStart))
