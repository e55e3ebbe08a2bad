/*
 * Turns loosely typed values into the strings and Markdown blocks of the report. Values that
 * cannot be formatted become a dash, so a table cell is not left blank, while blocks without
 * content become empty strings that fall out when sections are joined. Tables pass each cell
 * through one escaping step, so callers hand over raw values.
 */
import { isNumber } from '@/common/basics'
import { captionTime } from '@/common/captions'

const NONE = '—'

/** 01:02:03.456; the short form has no milliseconds. */
export function timecode(seconds: unknown, isShort = false): string {
  if (!isNumber(seconds) || seconds < 0) return NONE
  // The short form rounds down, so it does not show a second that has not been reached, and the
  // slice cuts off the point and three digits. The long form rounds to the nearest millisecond,
  // which can carry into the next minute.
  return isShort
    ? captionTime(Math.floor(seconds) * 1000, '.').slice(0, -4)
    : captionTime(Math.round(seconds * 1000), '.')
}

export function duration(seconds: unknown): string {
  if (!isNumber(seconds)) return NONE
  if (seconds < 60) return `${seconds.toFixed(2)}s`
  // Rounding to tenths comes before the split into minutes. 119.97 becomes 1200 tenths and prints
  // as "2m 0.0s"; rounding the seconds afterwards would print "1m 60.0s".
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}m ${((tenths % 600) / 10).toFixed(1)}s`
}

export function size(bytes: unknown): string {
  if (!isNumber(bytes) || bytes <= 0) return NONE
  const units = ['B', 'KB', 'MB', 'GB', 'TB']
  let unit = 0
  let value = bytes
  // 1572864 bytes are divided twice, to 1536 and then 1.5, and print as "1.5 MB". The loop stops
  // at the last unit, so larger values stay in TB.
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024
  return `${value.toFixed(unit === 0 ? 0 : 1)} ${units[unit]}`
}

export const number = (value: unknown, decimals = 2) => (isNumber(value) ? value.toFixed(decimals) : NONE)
export const percent = (value: unknown, decimals = 1) =>
  isNumber(value) ? `${(value * 100).toFixed(decimals)}%` : NONE
/** A number with its unit, or nothing at all. */
export const measured = (value: unknown, decimals: number, unit: string) =>
  isNumber(value) ? `${value.toFixed(decimals)}${unit}` : NONE
/**
 * Zero and false are real values and are printed; only undefined, null and the empty string give
 * way to the fallback.
 */
export const text = (value: unknown, fallback = NONE): string =>
  value === undefined || value === null || value === '' ? fallback : String(value)
export const count = (amount: number, noun: string) => `${amount} ${noun}${amount === 1 ? '' : 's'}`
/** A list in one cell. */
export const list = (values: readonly unknown[] | undefined, separator = ', ') =>
  values?.length ? values.map((value) => text(value)).join(separator) : NONE
export const filled = <T>(values: readonly T[] | undefined): values is readonly T[] => Boolean(values?.length)

/**
 * A bare pipe would open a new column and a line break would end the row.
 */
const cell = (value: unknown) => text(value).replaceAll('|', '\\|').replaceAll(/\r?\n/g, ' ')

const row = (cells: readonly unknown[]) => `| ${cells.map(cell).join(' | ')} |`

/** Empty without rows. Beyond the cap a note says how many there are. */
export function table(
  columns: readonly string[],
  rows: readonly (readonly unknown[])[],
  cap?: readonly [most: number, noun: string],
): string {
  if (rows.length === 0) return ''
  // Without a cap the limit equals the number of rows, so no note is added.
  const [most, noun] = cap ?? [rows.length, '']
  const lines = [row(columns), row(columns.map(() => '---')), ...rows.slice(0, most).map(row)]
  if (rows.length > most)
    lines.push(
      '',
      `_Showing the first ${most} of ${rows.length} ${noun}. The complete set is in \`vdm2.json\`._`,
    )
  return lines.join('\n')
}

/** What is known of one thing, a field a row. */
export const facts = (rows: readonly (readonly unknown[])[]) => table(['Field', 'Value'], rows)

/** Parts of a section below each other; what is empty falls out. */
export const parts = (...all: readonly (string | false | undefined)[]) => all.filter(Boolean).join('\n\n')
/**
 * An empty body returns itself without the title, so no heading is left standing alone.
 */
export const headed = (title: string, body: string) => body && `**${title}**\n\n${body}`
