/*
 * Describes the fields of a text source: their labels, valid values, defaults, editors and the
 * form they take as properties. One table keyed by field drives the checks, the labels and the
 * order of the properties. Values exist in two forms, that of the source and that of the property
 * tree, and the checks accept both, for instance 'auto' or 0 for the leading. Turning a source
 * into properties first fills in the defaults and then converts field by field.
 */
import { isNumber, isRecord } from '@/common/basics'
import { isNumberList } from '../model/checks'
import type { GraphicValue, TextSource } from '../model/types'

export type TextField = keyof TextSource

export const TEXT_CAPS = ['normal', 'allCaps', 'smallCaps'] as const
export type TextCaps = (typeof TEXT_CAPS)[number]

export const TEXT_ALIGNS = [
  'center',
  'left',
  'right',
  'justifyLeft',
  'justifyCenter',
  'justifyRight',
  'justifyAll',
] as const
export type TextAlign = (typeof TEXT_ALIGNS)[number]

type Check = (value: unknown) => boolean

const isText: Check = (value) => typeof value === 'string'
const isPositive: Check = (value) => isNumber(value) && value > 0
const isNotNegative: Check = (value) => isNumber(value) && value >= 0
const isFlag: Check = (value) => typeof value === 'boolean'
/**
 * Takes { w: 300, h: 80 } from a source as well as [300, 80] from a property; both sides must be
 * above 0.
 */
const isBox: Check = (value) =>
  isRecord(value)
    ? isPositive(value.w) && isPositive(value.h)
    : isNumberList(value, 2) && value.every(isPositive)

/** In the order in which a text layer stores them. */
const FIELDS: Readonly<Record<TextField, { label: string; isValid: Check }>> = {
  content: { label: 'Quelltext', isValid: isText },
  size: { label: 'Schriftgrad', isValid: isNotNegative },
  color: { label: 'Füllfarbe', isValid: isText },
  font: { label: 'Schrift', isValid: isText },
  weight: { label: 'Schriftschnitt', isValid: isNumber },
  italic: {
    label: 'Kursiv',
    // Boolean in the source, 'italic' or 'normal' in the property tree.
    isValid: (value) => isFlag(value) || value === 'italic' || value === 'normal',
  },
  strokeColor: { label: 'Konturfarbe', isValid: isText },
  strokeWidth: { label: 'Konturstärke', isValid: isNotNegative },
  strokeOverFill: {
    label: 'Kontur über Fläche',
    // Boolean in the source, 0 or 1 in the property tree.
    isValid: (value) => isFlag(value) || value === 0 || value === 1,
  },
  tracking: { label: 'Laufweite', isValid: isNumber },
  leading: { label: 'Zeilenabstand', isValid: (value) => value === 'auto' || isNotNegative(value) },
  baselineShift: { label: 'Grundlinienversatz', isValid: isNumber },
  caps: { label: 'Großbuchstaben', isValid: (value) => TEXT_CAPS.includes(value as TextCaps) },
  align: { label: 'Ausrichtung', isValid: (value) => TEXT_ALIGNS.includes(value as TextAlign) },
  indentLeft: { label: 'Einzug links', isValid: isNumber },
  indentRight: { label: 'Einzug rechts', isValid: isNumber },
  indentFirst: { label: 'Einzug erste Zeile', isValid: isNumber },
  spaceBefore: { label: 'Abstand davor', isValid: isNumber },
  spaceAfter: { label: 'Abstand danach', isValid: isNumber },
  box: { label: 'Textrahmen', isValid: isBox },
}

/**
 * Has no box on purpose of its type: a text without a frame has no such field, and
 * textFieldProperties relies on that.
 */
export const DEFAULT_TEXT_STYLE = {
  content: '',
  font: 'Inter',
  weight: 400,
  italic: false,
  size: 72,
  color: '#ffffff',
  strokeColor: '#000000',
  strokeWidth: 0,
  strokeOverFill: false,
  tracking: 0,
  leading: 'auto',
  baselineShift: 0,
  caps: 'normal',
  align: 'center',
  indentLeft: 0,
  indentRight: 0,
  indentFirst: 0,
  spaceBefore: 0,
  spaceAfter: 0,
} as const satisfies TextSource

/** An automatic distance of lines, as a share of the size. */
export const TEXT_LINE_HEIGHT = 1.2

/**
 * Follows the order of the table, and so does the list that textFieldProperties returns.
 */
const fieldNames = Object.keys(FIELDS) as TextField[]

export const TEXT_FIELD_LABELS = Object.fromEntries(
  fieldNames.map((field) => [field, FIELDS[field].label]),
) as Readonly<Record<TextField, string>>

/**
 * Asks for own keys, so that an inherited name such as 'toString' is no field.
 */
export const isTextField = (name: string): name is TextField => Object.hasOwn(FIELDS, name)

const PREFIX = 'text/'

/**
 * 'text/size' gives 'size'. A path without the prefix, or one that goes deeper such as
 * 'text/animators/x', gives null.
 */
export function textFieldOf(path: string): TextField | null {
  const name = path.startsWith(PREFIX) ? path.slice(PREFIX.length) : ''
  return isTextField(name) ? name : null
}

/**
 * Lets unknown names pass; it judges values, not whether a field exists.
 */
const isValidTextField = (field: string, value: unknown): boolean =>
  !isTextField(field) || FIELDS[field].isValid(value)

/**
 * Paths outside the text fields count as valid here, so the answer says nothing about them.
 */
export function isValidTextPath(path: string, value: unknown): boolean {
  const field = textFieldOf(path)
  return field === null || isValidTextField(field, value)
}

/**
 * A null or undefined field is fine, since fullTextSource puts the default there.
 */
export const isValidTextSource = (source: object): boolean =>
  Object.entries(source).every(([field, value]) => value == null || isValidTextField(field, value))

/**
 * Null is in the type only so that the result of textFieldOf can be looked up; it is not in the
 * set, so other paths give false.
 */
const STILL = new Set<TextField | null>(['caps', 'align', 'box', 'strokeOverFill'])

export const isNonAnimatableTextField = (path: string): boolean => STILL.has(textFieldOf(path))

/** The form in which the property tree holds a field of the source. */
export function textFieldPropertyValue(field: string, value: unknown): GraphicValue {
  switch (field) {
    case 'italic':
      return value && value !== 'normal' ? 'italic' : 'normal'
    case 'strokeOverFill':
      return value ? 1 : 0
    case 'leading':
      // 0 stands for automatic in the tree; textStyleAt turns any leading that is not positive
      // back into 'auto'.
      return value === 'auto' ? 0 : (value as number)
    case 'box': {
      const { w, h } = value as { w: number; h: number }
      // A list has no w and h, so its first two entries are taken.
      return Array.isArray(value) ? [value[0], value[1]] : [w, h]
    }
    default:
      return value as GraphicValue
  }
}

/** The source with its defaults; a field without a value never hides one. */
export function fullTextSource(source: TextSource = {}): TextSource {
  // Without this filter, { size: undefined } would overwrite the 72 when spread over the defaults.
  // False, 0 and '' are kept.
  const given = Object.fromEntries(Object.entries(source).filter(([, value]) => value != null))
  return { ...DEFAULT_TEXT_STYLE, ...given }
}

export function textFieldProperties(source?: TextSource): [TextField, GraphicValue][] {
  const full = fullTextSource(source)
  // The frame gets a property only where the source has one; the other fields always have theirs.
  return fieldNames
    .filter((field) => field !== 'box' || full.box)
    .map((field) => [field, textFieldPropertyValue(field, full[field])])
}

/** How a number is edited and shown. */
export interface ValueFieldSpec {
  unit: string
  step: number
  min?: number
  max?: number
  /** Shown instead of 0. */
  zeroLabel?: string
}

/**
 * Fields that need other than the general editor. The zero label of leading matches the 0 that
 * stands for 'auto' in the tree.
 */
const EDITORS: Readonly<Record<string, ValueFieldSpec>> = {
  size: { unit: 'px', step: 1, min: 0 },
  tracking: { unit: '‰', step: 1 },
  leading: { unit: 'px', step: 0.1, min: 0, zeroLabel: 'Auto' },
  strokeWidth: { unit: 'px', step: 0.1, min: 0 },
  weight: { unit: '', step: 100, min: 100, max: 900 },
}

export const textFieldEditorSpec = (field: string): ValueFieldSpec =>
  EDITORS[field] ?? { unit: 'px', step: 0.1 }
