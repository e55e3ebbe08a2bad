/*
 * Says with which unit, step and limits a number is edited, looked up by the name of its property.
 * There are separate tables for shapes, text selectors, text animators and masks, because one name
 * can mean different things in them. A lookup goes from the special case to the general table.
 * Only `defaultFieldSpec` always has an answer; the other lookups can come back undefined.
 */
import type { GraphicValue, ShapeItemKind, ValueFieldSpec } from '@/common/graphics'

/**
 * The type promises an entry for every name, yet a missing one gives undefined at run time, which
 * the `??` fallbacks here rely on.
 */
type Table = Readonly<Record<string, ValueFieldSpec>>

/** One line for all names that are edited alike. */
const table = (...lines: readonly [spec: ValueFieldSpec, names: string][]): Table =>
  Object.fromEntries(lines.flatMap(([spec, names]) => names.split(' ').map((name) => [name, spec])))

const PIXELS = { unit: 'px', step: 1 }
const FINE_PIXELS = { unit: 'px', step: 0.1 }
/**
 * Cannot go below zero, unlike `FINE_PIXELS` with the same unit and step.
 */
const LENGTH = { unit: 'px', step: 0.1, min: 0 }
const DEGREES = { unit: '°', step: 0.1 }
const WHOLE_DEGREES = { unit: '°', step: 1 }
const PERCENT = { unit: '%', step: 1 }
/**
 * Limited to 0 to 100, while `PERCENT` is open at both ends.
 */
const SHARE = { unit: '%', step: 1, min: 0, max: 100 }
const COUNT = { unit: '', step: 1 }

/**
 * Also the base for `defaultFieldSpec`, so a change here reaches values outside of shapes as well.
 * Each name should stand in one line: of two, the later would win.
 */
const SHAPE_FIELDS = table(
  [PIXELS, 'position anchor center start end'],
  [{ ...PIXELS, min: 0 }, 'size roundness radius outer inner'],
  [{ ...PERCENT, min: 0 }, 'outerRoundness innerRoundness'],
  [DEGREES, 'rotation angle skew skewAxis highlightAngle temporalPhase spatialPhase'],
  [{ unit: '%', step: 0.1 }, 'scale'],
  [
    SHARE,
    'opacity startOpacity endOpacity correlation taperStart taperEnd taperStartWidth taperEndWidth taperEase',
  ],
  [LENGTH, 'width'],
  [{ unit: '', step: 0.1, min: 0 }, 'miterLimit'],
  [FINE_PIXELS, 'dashOffset'],
  [{ unit: '%', step: 1, min: -100, max: 100 }, 'highlightLength'],
  [{ ...COUNT, min: 0 }, 'points ridges detail copies'],
  [{ unit: '/s', step: 0.1 }, 'wigglesPerSecond'],
  [COUNT, 'seed'],
)

/**
 * As `SHARE`, but in tenths, for the two ends of a trim.
 */
const FINE_SHARE = { unit: '%', step: 0.1, min: 0, max: 100 }

/** Names that mean something else in these items. */
const ITEM_FIELDS: Partial<Record<ShapeItemKind, Table>> = {
  trim: { start: FINE_SHARE, end: FINE_SHARE, offset: DEGREES },
  repeater: { offset: { unit: '', step: 0.1 } },
  offset: { amount: FINE_PIXELS },
  pucker: { amount: PERCENT },
}

/**
 * The table of the item comes first, then the general one. `start` of a `trim` is thus a
 * percentage from 0 to 100 in steps of 0.1, and `start` of other items a length in pixels.
 * `inTransform` skips the item table, so a value inside a transform is not taken for one of the
 * item with the same name.
 */
export const shapeFieldSpec = (
  kind: ShapeItemKind | null,
  matchName: string,
  inTransform = false,
): ValueFieldSpec | undefined =>
  (!inTransform && kind ? ITEM_FIELDS[kind]?.[matchName] : undefined) ?? SHAPE_FIELDS[matchName]

/**
 * Start, end, offset and the amounts have no limits, so they can be negative or exceed 100.
 */
const SELECTOR_FIELDS = table(
  [PERCENT, 'start end offset amount easeHigh easeLow maxAmount minAmount'],
  [SHARE, 'correlation'],
  [{ unit: '/s', step: 0.1, min: 0 }, 'wigglesPerSecond'],
  [WHOLE_DEGREES, 'temporalPhase spatialPhase'],
  [COUNT, 'seed'],
)

/**
 * The names whose unit follows the `units` of the selector. With `index`, `start` is edited as a
 * plain number in steps of 1, with anything else as a percentage; `amount` stays a percentage in
 * both cases.
 */
const PLACES = ['start', 'end', 'offset']

export const selectorFieldSpec = (
  matchName: string,
  units: GraphicValue | undefined,
): ValueFieldSpec | undefined =>
  units === 'index' && PLACES.includes(matchName) ? COUNT : SELECTOR_FIELDS[matchName]

/**
 * Kept apart from the shape table because the same names have other steps: `scale` goes by 1 here
 * and by 0.1 there.
 */
export const ANIMATOR_FIELDS = table(
  [PIXELS, 'position'],
  [PERCENT, 'scale'],
  [WHOLE_DEGREES, 'rotation'],
  [SHARE, 'opacity'],
  [{ unit: '‰', step: 1 }, 'tracking'],
  [LENGTH, 'blur'],
  // Comes on top of the text's own outline, so it can thin it too.
  [FINE_PIXELS, 'strokeWidth'],
)

/**
 * The expansion has no lower limit, so it can be negative, unlike the feather.
 */
export const MASK_FIELDS = table([LENGTH, 'feather'], [SHARE, 'opacity'], [FINE_PIXELS, 'expansion'])

const PLAIN: ValueFieldSpec = { unit: '', step: 0.1 }

/** For values whose row says nothing itself: the transform of a layer, the size of a solid. */
export const defaultFieldSpec = (matchName: string): ValueFieldSpec => SHAPE_FIELDS[matchName] ?? PLAIN
