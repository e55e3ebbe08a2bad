import { isRecord } from '@/common/basics'

export interface Report {
  /** What nothing could be made of, by kind: { Clip: 2 }. */
  losses: Record<string, number>
  /** Until something was left out or replaced. What is missing or null takes nothing from anybody. */
  isWhole: boolean
}

/** Answers the value as it can be used, itself when it is sound, or undefined. */
export type Shape = (value: unknown, report: Report) => unknown

const leaveOut = (value: unknown, report: Report) => {
  if (value !== undefined && value !== null) report.isWhole = false
}

export const text: Shape = (value) =>
  typeof value === 'string' ? value : Number.isFinite(value) ? String(value) : undefined

/** More than anybody reads in a picture: a title of 20 MB stops the window for half a minute. */
const LONGEST_WORDS = 100_000

export const words: Shape = (value, report) => {
  const known = text(value, report)
  if (typeof known !== 'string' || known.length <= LONGEST_WORDS) return known
  report.isWhole = false
  return known.slice(0, LONGEST_WORDS)
}

/** Numbers that were written as text count, as they do for their readers. */
export const number: Shape = (value) => {
  const known = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(known) ? known : undefined
}

export const anyRecord: Shape = (value) => (isRecord(value) ? value : undefined)

const oneOf =
  (...shapes: Shape[]): Shape =>
  (value, report) => {
    for (const shape of shapes) {
      const sound = shape(value, report)
      if (sound !== undefined) return sound
    }
  }

const nothing: Shape = (value) => (value === null ? null : undefined)
export const orNothing = (shape: Shape) => oneOf(nothing, shape)

/** Takes the stand-in for everything that does not fit. */
export const orElse =
  (shape: Shape, standIn: unknown): Shape =>
  (value, report) => {
    const sound = shape(value, report)
    if (sound === undefined) leaveOut(value, report)
    return sound ?? standIn
  }

/** Nothing stands for an empty list; anything else that is none is a loss. */
export const listOrNothing =
  (list: Shape): Shape =>
  (value, report) =>
    value === undefined ? [] : list(value, report)

/** Entries that don't fit are left out, and counted when they have a name. */
export const listOf =
  (entry: Shape, name?: string): Shape =>
  (value, report) => {
    if (!Array.isArray(value)) return
    const sound = value.map((item) => entry(item, report))
    const lost = sound.filter((item) => item === undefined).length
    if (lost) report.isWhole = false
    if (name && lost) report.losses[name] = (report.losses[name] ?? 0) + lost
    if (lost) return sound.filter((item) => item !== undefined)
    return sound.every((item, i) => item === value[i]) ? value : sound
  }

/** A list of things that each take their time: more than anybody makes by hand are left out, and counted. */
export const atMost =
  (most: number, list: Shape, name: string): Shape =>
  (value, report) => {
    const sound = list(value, report)
    if (!Array.isArray(sound) || sound.length <= most) return sound
    report.isWhole = false
    report.losses[name] = (report.losses[name] ?? 0) + sound.length - most
    return sound.slice(0, most)
  }

export const mapOf =
  (entry: Shape): Shape =>
  (value, report) =>
    isRecord(value)
      ? record(Object.fromEntries(Object.keys(value).map((key) => [key, entry])))(value, report)
      : undefined

type Fields = Readonly<Record<string, Shape>>

/** A record of known fields; a field that does not fit is left out, and unknown ones stay as they are. */
export const record = (fields: Fields): Shape => whole({}, fields)

/** One that is of no use without some of its fields. */
export function whole(needed: Fields, others: Fields = {}): Shape {
  const fields = Object.entries({ ...needed, ...others })
  return (value, report) => {
    if (!isRecord(value)) return
    let sound = value
    for (const [key, shape] of fields) {
      const isNeeded = Object.hasOwn(needed, key)
      if (!Object.hasOwn(value, key) && !isNeeded) continue
      const field = shape(value[key], report)
      if (field === undefined && isNeeded) return
      if (field === value[key]) continue
      if (sound === value) sound = { ...value }
      if (field === undefined) {
        delete sound[key]
        leaveOut(value[key], report)
      } else sound[key] = field
    }
    return sound
  }
}
