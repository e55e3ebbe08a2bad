import { isRecord } from '@/common/basics'

/** What was left out because nothing could be made of it, by kind: { Clip: 2 }. */
export type Losses = Record<string, number>

/** Answers the value as it can be used, itself when it is sound, or undefined. */
export type Shape = (value: unknown, losses: Losses) => unknown

export const text: Shape = (value) =>
  typeof value === 'string' ? value : Number.isFinite(value) ? String(value) : undefined

/** Numbers that were written as text count, as they do for their readers. */
export const number: Shape = (value) => {
  const known = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(known) ? known : undefined
}

export const anyRecord: Shape = (value) => (isRecord(value) ? value : undefined)

export const oneOf =
  (...shapes: Shape[]): Shape =>
  (value, losses) => {
    for (const shape of shapes) {
      const sound = shape(value, losses)
      if (sound !== undefined) return sound
    }
  }

export const nothing: Shape = (value) => (value === null ? null : undefined)
export const orNothing = (shape: Shape) => oneOf(nothing, shape)

/** Takes the stand-in for everything that does not fit. */
export const orElse =
  (shape: Shape, standIn: unknown): Shape =>
  (value, losses) =>
    shape(value, losses) ?? standIn

/** Entries that don't fit are left out, and counted when they have a name. */
export const listOf =
  (entry: Shape, name?: string): Shape =>
  (value, losses) => {
    if (!Array.isArray(value)) return
    const sound = value.map((item) => entry(item, losses))
    const lost = sound.filter((item) => item === undefined).length
    if (name && lost) losses[name] = (losses[name] ?? 0) + lost
    if (lost) return sound.filter((item) => item !== undefined)
    return sound.every((item, i) => item === value[i]) ? value : sound
  }

export const mapOf =
  (entry: Shape): Shape =>
  (value, losses) =>
    isRecord(value)
      ? record(Object.fromEntries(Object.keys(value).map((key) => [key, entry])))(value, losses)
      : undefined

/** A record of known fields; a field that does not fit is left out, and unknown ones stay as they are. */
export const record =
  (fields: Record<string, Shape>, needed: readonly string[] = []): Shape =>
  (value, losses) => {
    if (!isRecord(value)) return
    let sound = value
    for (const key of Object.keys(fields)) {
      if (!Object.hasOwn(value, key) && !needed.includes(key)) continue
      const field = value[key] === undefined ? undefined : fields[key]!(value[key], losses)
      if (field === undefined && needed.includes(key)) return
      if (field === value[key]) continue
      if (sound === value) sound = { ...value }
      if (field === undefined) delete sound[key]
      else sound[key] = field
    }
    return sound
  }
