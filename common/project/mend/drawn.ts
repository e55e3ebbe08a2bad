import { isRecord } from '@/common/basics'
import type { Report } from './shape'

const DRAWING = /data:\s*image\/svg/i
/** What people read may tell of any address. */
const FOR_READERS: ReadonlySet<string> = new Set(['label', 'name', 'notes', 'text', 'title'])

/** Styles take a sign's number for the sign, and addresses may be broken. */
const asLoaded = (text: string) =>
  text
    .replace(/\\([\da-f]{1,6})\s?/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace(/[\\\t\n\r]/g, '')

const isDrawn = (value: unknown) =>
  typeof value === 'string' && DRAWING.test(/[\\\t\n\r]/.test(value) ? asLoaded(value) : value)

/**
 * Leaves out drawings that stand in an address or a colour: they would keep the window busy for as long as they like.
 * Answers the value itself where there are none.
 */
export function withoutDrawn<Value>(value: Value, report: Report): Value {
  if (!isRecord(value) && !Array.isArray(value)) return value
  const given = value as Record<string, unknown>
  let sound = given
  // Lists of all entries would take longer than everything else for a film with many painted points.
  for (const key in given) {
    const inner = given[key]
    if (typeof inner === 'number' || FOR_READERS.has(key)) continue
    const left = isDrawn(inner) ? undefined : withoutDrawn(inner, report)
    if (left === inner) continue
    if (sound === given) sound = (Array.isArray(value) ? [...value] : { ...value }) as typeof sound
    sound[key] = left
    if (left === undefined) report.isWhole = false
  }
  return sound as Value
}
