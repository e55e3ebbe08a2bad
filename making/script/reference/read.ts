import { isNumber, isRecord, jsonOrNull, listIn, recordIn, recordsIn } from '@/common/basics'
import { valueAtPath } from '@/common/project'

/** An analysis as another program wrote it: anything may be missing. */
export type Loose = Record<string, unknown>

/** A record or its JSON text; null for anything else. */
export function readRecord(value: unknown): Loose | null {
  const read = typeof value === 'string' ? jsonOrNull(value) : value
  return isRecord(read) ? read : null
}

export const recordAt = (value: unknown, path: string): Loose => recordIn(valueAtPath(value, path))

export const listAt = (value: unknown, path: string): Loose[] => recordsIn(valueAtPath(value, path))

/** The first of several ways that leads to a number. */
export function numberAt(value: unknown, ...paths: string[]): number | null {
  for (const path of paths) {
    const found = valueAtPath(value, path)
    if (isNumber(found)) return found
  }
  return null
}

/** The first of several ways that leads to a text with something in it. */
export function textAt(value: unknown, ...paths: string[]): string {
  for (const path of paths) {
    const found = valueAtPath(value, path)
    const text = typeof found === 'string' || typeof found === 'number' ? String(found).trim() : ''
    if (text) return text
  }
  return ''
}

export const numbersAt = (value: unknown, path: string): number[] =>
  listIn(valueAtPath(value, path)).filter(isNumber)
