/*
 * Reads times out of findings that name their fields differently, and rescales a finding when its
 * span changes. A start or an end is the first finite number under the listed names, so the order
 * of those lists decides when an entry has several.
 */
import { filterValues, isNumber, isRecord, mapValues, pick } from '@/common/basics'
import type { Windows } from '@/making/analysis'

export type Fields = Record<string, unknown>

const STARTS = ['start_s', 'time_s', 'start', 't', 'first_read_s', 'first_s']
const ENDS = ['end_s', 'end', 'last_read_s', 'last_s']
/** What grows with the time that something is seen. */
const COUNTS = ['frames', 'hits']

const firstNumber = (entry: unknown, names: readonly string[]) =>
  isRecord(entry) ? (names.map((name) => entry[name]).find(Number.isFinite) as number | undefined) : undefined
export const startOf = (entry: unknown) => firstNumber(entry, STARTS)
export const endOf = (entry: unknown) => firstNumber(entry, ENDS)
/**
 * Without an end the span has no length, and without a start it begins at 0.
 */
export const spanOf = (entry: unknown): Windows[number] => {
  const start = startOf(entry) ?? 0
  return [start, endOf(entry) ?? start]
}
/** When it is told of, for what has a moment of its own; else its middle. */
export const momentOf = (entry: unknown) =>
  firstNumber(entry, ['time_s']) ?? spanOf(entry).reduce((start, end) => (start + end) / 2)

export const isTimed = (list: readonly unknown[]) =>
  list.length > 0 && list.every((entry) => startOf(entry) !== undefined)

/** The same finding, seen for another time. */
export function lasting(entry: Fields, start: number, end: number): Fields {
  // The entry needs a finite start and end of its own, because their names are reused for the new
  // times.
  const nameIn = (names: readonly string[]) => names.find((name) => Number.isFinite(entry[name]))!
  const [from, to] = spanOf(entry)
  // Cutting 0–10 s down to 2–7 s gives 0.5: 9 frames become 5, and a share of 0.4 becomes 0.2. A
  // count stays at 1 or more.
  const factor = to > from ? (end - start) / (to - from) : 1
  const counts = filterValues(pick(entry, COUNTS), isNumber)
  const { screen_time_fraction: share } = entry
  return {
    ...entry,
    ...mapValues(counts, (count) => Math.max(1, Math.round(Number(count) * factor))),
    ...(typeof share === 'number' && { screen_time_fraction: share * factor }),
    [nameIn(STARTS)]: start,
    [nameIn(ENDS)]: end,
  }
}
