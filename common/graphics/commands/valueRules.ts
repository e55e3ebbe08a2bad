/*
 * Decides whether a value is allowed for the property at a path. `isShapeContentValueValid` finds
 * the shape item that the path leads to and applies the first fitting entry of a table, while
 * `isValidPropertyValue` handles switches, masks, layer styles and paths. Both accept what no rule
 * speaks about, so a true result means "not forbidden", not "known".
 */
import { isNumber } from '@/common/basics'
import { MASK_MODES } from '../evaluate/masks'
import { isPathValue } from '../keys/morph'
import { isBezierPath, isNumberList } from '../model/checks'
import type { GraphicLayer } from '../model/types'
import { isDashArrayJson, isStopsJson } from '../path/lists'
import { itemKind } from '../shapes/item'
import type { ShapeItemKind } from '../shapes/kinds'
import { contentsOf, withMigratedContents } from '../shapes/legacy'
import { findItem, splitItemPath } from '../shapes/paths'
import { findLayerStyle } from '../styles/styles'

type Check = (value: unknown) => boolean

/**
 * Compares without conversion: the text '1' and the value true are no flags.
 */
const oneOf =
  (...choices: readonly unknown[]): Check =>
  (value) =>
    choices.includes(value)
/**
 * Both limits are included.
 */
const between =
  (min: number, max: number): Check =>
  (value) =>
    isNumber(value) && value >= min && value <= max

const isFlag = oneOf(0, 1)
const isPercent = between(0, 100)
const isNotNegative = between(0, Infinity)

/**
 * Name, kind and type must all fit before `isValid` is asked. Narrower rules have to stand ahead
 * of general ones of the same name.
 */
interface ContentRule {
  name: string
  /** Kinds of items that it holds for; all when missing. */
  kinds?: readonly ShapeItemKind[]
  /** Holds only for values of this kind. */
  type?: 'string' | 'number'
  isValid: Check
}

/**
 * Some names have a second meaning in the rules below: `points` as a text is a choice, as a number
 * it must not be negative.
 */
const NOT_NEGATIVE =
  'width miterLimit outer inner points radius copies ridges detail size roundness outerRoundness innerRoundness opacity startOpacity endOpacity'.split(
    ' ',
  )

/** The first rule that fits decides. */
const CONTENT_RULES: readonly ContentRule[] = [
  { name: '_enabled', isValid: isFlag },
  { name: 'stops', isValid: isStopsJson },
  { name: 'dashes', isValid: isDashArrayJson },
  { name: 'mode', kinds: ['trim'], isValid: oneOf('simultaneous', 'individually') },
  { name: 'mode', kinds: ['merge'], isValid: oneOf('add', 'subtract', 'intersect', 'exclude') },
  { name: 'type', kinds: ['star', 'polygon'], isValid: oneOf('star', 'polygon') },
  { name: 'type', kinds: ['gfill', 'gstroke'], isValid: oneOf('linear', 'radial') },
  { name: 'cap', type: 'string', isValid: oneOf('butt', 'round', 'square') },
  { name: 'join', type: 'string', isValid: oneOf('miter', 'round', 'bevel') },
  { name: 'rule', type: 'string', isValid: oneOf('nonzero', 'evenodd') },
  { name: 'composite', type: 'string', isValid: oneOf('below', 'above') },
  { name: 'points', type: 'string', isValid: oneOf('corner', 'smooth') },
  {
    name: 'size',
    kinds: ['rect', 'ellipse'],
    // Rectangles and ellipses have a list of sides, so a plain number is refused for them. For
    // other kinds a numeric `size` falls to the general rule further down.
    isValid: (value) => isNumberList(value) && value.every(isNotNegative),
  },
  { name: 'highlightLength', type: 'number', isValid: between(-100, 100) },
  ...['taperStart', 'taperEnd', 'taperStartWidth', 'taperEndWidth', 'taperEase'].map(
    (name): ContentRule => ({ name, type: 'number', isValid: isPercent }),
  ),
  ...NOT_NEGATIVE.map((name): ContentRule => ({ name, type: 'number', isValid: isNotNegative })),
]

export function isShapeContentValueValid(layer: GraphicLayer, path: string, value: unknown): boolean {
  const split = splitItemPath(path)
  // Older contents are migrated first, so that the path is looked up in the current structure.
  const contents = contentsOf(withMigratedContents(layer))
  const kind = split && contents ? itemKind(findItem(contents, split.ids)) : null
  if (!split || !kind || split.rest.length === 0) return true
  const name = split.rest.at(-1)!
  // Deeper values are judged by their last name alone, without regard to kind or type; a text
  // under one of these names fails.
  if (split.rest.length > 1) return !NOT_NEGATIVE.includes(name) || isNotNegative(value)
  const rule = CONTENT_RULES.find(
    (rule) =>
      rule.name === name &&
      (!rule.kinds || rule.kinds.includes(kind)) &&
      (!rule.type || rule.type === typeof value),
  )
  // No fitting rule means valid. A `cap` of 'round' is checked against its choices, but a numeric
  // one meets no rule.
  return rule?.isValid(value) ?? true
}

const MASK_RULES: Readonly<Record<string, Check>> = { mode: oneOf(...MASK_MODES), inverted: isFlag }

/** Rules for all other values: switches, choices, and paths whose points have their handles. */
export function isValidPropertyValue(path: string, value: unknown): boolean {
  // The third part names the property; a shorter path gets an empty name.
  const [group, owner, name = ''] = path.split('/')
  if (name === '_enabled') return isFlag(value)
  if (group === 'masks' && MASK_RULES[name]) return MASK_RULES[name](value)
  if (group === 'styles') {
    const param = findLayerStyle(owner)?.params.find((known) => known.name === name)
    // A list of choices decides before the switch test. Parameters with neither go on to the path
    // check.
    if (param?.options) return param.options.includes(value as string)
    if (param?.unit === 'switch') return isFlag(value)
  }
  // Values that aren't paths pass here.
  return !isPathValue(value as never) || isBezierPath(value)
}
