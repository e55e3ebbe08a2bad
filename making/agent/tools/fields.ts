import { attempt, isNumber, isRecord, snakeCase, tenths, thousandths } from '@/common/basics'
import { parseTimecode } from '@/common/time'
import type { FieldSchema, FilmTime, ToolInput } from '../types'
import { isText, listed, refuse } from './input'

type Fields = Readonly<Record<string, FieldSchema>>

const camel = (name: string) => name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())

const WITH_UNIT =
  /^([+-]?(?:\d+(?:[.,]\d+)?|[.,]\d+))\s*(ms|%|px|°|deg|s|sec(?:onds?)?|sek(?:unden?)?|db(?:tp)?|lufs|x|×)?$/i

/** A number as models write it: 5, "5", "50%", "1,5 s", "500 ms" or "0:05", by the film's timecode; null for anything else. */
export function numberFrom(value: unknown, fps = 25): number | null {
  if (isNumber(value)) return value
  const text = isText(value) ? value.trim() : ''
  if (text.includes(':')) return parseTimecode(text, fps)
  const [, amount, unit] = WITH_UNIT.exec(text) ?? []
  return amount ? Number(amount.replace(',', '.')) / (/^ms$/i.test(unit ?? '') ? 1000 : 1) : null
}

/** Raises a change where the new value is wanted: "+3 dB" and "+20%" mean more than now. */
export function refuseMoreOrLess(value: unknown, path: string): void {
  const said = isText(value) ? value.trim() : ''
  const decibels = /db$/i.test(said) ? numberFrom(said) : null
  const percent = decibels === null ? 100 + (numberFrom(said) ?? 0) : tenths(100 * 10 ** (decibels / 20))
  if (decibels !== null || /^\+|^-.*%$/.test(said))
    refuse(`${path} is in percent, as the new value: ${said} make it ${percent} percent of what it is now`)
}

/** What a move has in the unit of what moves; all else are times. */
const VALUES: readonly string[] = ['value', 'from', 'to']

/** A number of a move, which no schema describes: of a percentage its values may be "50%". */
export function numberOfMove(move: ToolInput, name: string, unit: string): number | undefined {
  const value = move[name]
  const isPercent = unit === '%' && VALUES.includes(name)
  if (value === undefined || value === null) return undefined
  if (isPercent) refuseMoreOrLess(value, name)
  const number = String(value).includes('%') && !isPercent ? null : numberFrom(value)
  return number ?? refuse(`${name} must be a number, got ${JSON.stringify(value)}`)
}

/** Percent between 0 and a largest value; models also write it as a share, 0.5 for half. */
export const percentFrom = (value: number, most: number): number =>
  value > 0 && value <= most / 100 ? thousandths(value * 100) : value

/** Percent of a slider that may also go below 0: a part of one is a share there, a whole number never. */
export const signedPercentFrom = (value: number): number =>
  Math.abs(value) < 1 ? thousandths(value * 100) : value

export function switchFrom(value: unknown): boolean | null {
  const said = String(value).trim()
  return (
    /^(?:true|yes|ja|on|an|1)$/i.test(said) || (/^(?:false|no|nein|off|aus|0)$/i.test(said) ? false : null)
  )
}

const squeezed = (text: unknown) =>
  String(text)
    .toLowerCase()
    .replace(/[/x×]/g, ':')
    .replace(/[\s_-]/g, '')

const meantBy = (value: unknown, words: FieldSchema['words'] = {}) =>
  typeof words === 'function'
    ? words(String(value))
    : Object.entries(words).find(([word]) => squeezed(word) === squeezed(value))?.[1]

/** One of some choices, however it is spelled. */
export const choiceFrom = (value: unknown, choices: readonly string[], words?: FieldSchema['words']) =>
  choices.find((choice) => choice === value) ??
  choices.find((choice) => squeezed(choice) === squeezed(value)) ??
  choices.find((choice) => choice === meantBy(value, words)) ??
  null

/** Models also send a record or list as its text. */
export function parsed(value: unknown, opening: string): unknown {
  if (!isText(value) || !value.trim().startsWith(opening)) return value
  return attempt(() => JSON.parse(value), value)
}

/** What a field takes of a value; raises why it can't be that. */
function readValue(
  schema: FieldSchema,
  value: unknown,
  place: Place & { path: string; beside: ToolInput },
): unknown {
  // Nothing is a value of its own: it takes away.
  if (value === null || value === undefined) return value
  const { path, notes, fps } = place
  const { type, percentUpTo, isShare, takesPercent, bare, items, properties } = schema
  if (schema.enum)
    return (
      choiceFrom(value, schema.enum, schema.words) ??
      refuse(`${path} must be one of ${listed(schema.enum)}, got ${JSON.stringify(value)}`)
    )
  if (type === 'number') {
    const number =
      numberFrom(meantBy(value, schema.words) ?? value, fps) ??
      refuse(`${path} must be a number, got ${JSON.stringify(value)}`)
    const isPercent = String(value).includes('%')
    if (schema.isPixels && String(value).trim().startsWith('+'))
      refuse(`${path} is the new value in pixels, got ${JSON.stringify(value)}`)
    // Decibels below 0 are a fader's own.
    if (percentUpTo && (number > 0 || isPercent)) refuseMoreOrLess(value, path)
    if (isPercent && !(percentUpTo || isShare || takesPercent?.(place.beside)))
      refuse(`${path} is ${schema.isPixels ? 'in pixels' : 'no percentage'}, got ${JSON.stringify(value)}`)
    if (isShare) return isPercent ? number / 100 : number
    if (schema.filmTime && place.timeNow)
      return place.timeNow(schema.filmTime, number) ?? refuse(`the picture at ${number}s is gone`)
    const percent = percentUpTo && !isPercent ? percentFrom(number, percentUpTo) : number
    if (percent !== number) notes.push(`${path} ${number} was read as ${percent} percent`)
    return percent
  }
  if (type === 'boolean') return switchFrom(value) ?? refuse(`${path} must be true or false`)
  if (type === 'string') {
    if (isNumber(value)) return String(value)
    return isText(value) ? value : refuse(`${path} must be a string, got ${JSON.stringify(value)}`)
  }
  if (type === 'array') {
    const list = parsed(value, '[')
    const entries: unknown[] = Array.isArray(list) ? list : [list]
    return items
      ? entries.map((entry, index) => readValue(items, entry, { ...place, path: `${path}[${index}]` }))
      : entries
  }
  if (type !== 'object') return value
  const given = parsed(value, '{')
  const record = bare && !isRecord(given) ? { [bare]: given } : given
  if (!isRecord(record)) return refuse(`${path} must be a record, got ${JSON.stringify(value)}`)
  return properties ? readFields(properties, record, { ...place, isOpen: schema.isOpen }) : record
}

export interface Place {
  path?: string
  notes: string[]
  /** Of the film whose times are named. */
  fps?: number
  /** Where its times lie by now, null for a picture that is gone. */
  timeNow?: (kind: FilmTime, time: number) => number | null
  /** Whoever reads the fields knows more of them. */
  isOpen?: boolean
}

/** A call as a tool's schema describes it. What can't be read like that is refused, also deep inside. */
export function readFields(fields: Fields, input: ToolInput, about: Place): ToolInput {
  const { path = '', isOpen } = about
  const read: ToolInput = {}
  const known = Object.keys(fields)
  const spellings = known.flatMap((name) =>
    [name, camel(name), snakeCase(name), ...(fields[name]!.also ?? [])].map((word) => [word, name] as const),
  )
  const names = new Map(spellings.toReversed())
  for (const name of known) names.set(name, name)
  for (const [word, value] of Object.entries(input)) {
    const name = names.get(word)
    const place = path ? `${path}.${word}` : word
    if (name === undefined) {
      if (!isOpen) refuse(`${place} is unknown here — known are ${listed(known) || 'no fields'}`)
      read[word] = value
    } else if (name === word || input[name] === undefined)
      read[name] = readValue(fields[name]!, value, {
        ...about,
        path: path ? `${path}.${name}` : name,
        beside: input,
      })
  }
  return read
}
