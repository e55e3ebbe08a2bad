import { isNumber, isRecord } from '@/common/basics'

/** Checks of values that come from files, assistants and other programs. */

/** Whether every number in it can be saved and drawn. */
export const isFiniteThroughout = (value: unknown): boolean =>
  typeof value === 'object' && value !== null
    ? Object.values(value).every(isFiniteThroughout)
    : typeof value !== 'number' || Number.isFinite(value)

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== ''

export const isIdList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(isFilledText)

export const isHexColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)

export const finiteOr = <Other>(value: unknown, other: Other): number | Other =>
  isNumber(value) ? value : other

const isNumbers = (value: unknown): value is number[] => Array.isArray(value) && value.every(isNumber)

export const isNumberList = (value: unknown, length?: number): value is number[] =>
  isNumbers(value) && (length === undefined || value.length === length)

const isPoints = (value: unknown): value is number[][] =>
  Array.isArray(value) && value.every((point) => isNumbers(point))

/** A Bézier path in form; its three lists may still differ in length. */
export const isPathLike = (value: unknown): boolean =>
  isRecord(value) &&
  isPoints(value.vertices) &&
  isPoints(value.inTangents) &&
  isPoints(value.outTangents) &&
  typeof value.closed === 'boolean'

export const isBezierPath = (value: unknown): boolean => {
  if (!isPathLike(value)) return false
  const { vertices, inTangents, outTangents } = value as Record<string, unknown[]>
  return vertices!.length === inTangents!.length && vertices!.length === outTangents!.length
}

/** Same structure and values; the order of a record's fields doesn't matter. */
export function valuesEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return a === b
  // Films have thousands of clips, and are compared at each move of a drag.
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, index) => valuesEqual(item, b[index]))
  if (Array.isArray(a) || Array.isArray(b)) return false
  // What is undefined is as good as missing: no file keeps it.
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) =>
    valuesEqual((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key]),
  )
}
