import { isRecord, jsonOrNull } from '@/common/basics'
import { parseTimecode } from '@/common/time'

const NUMBER = String.raw`(?:\d+(?:[.,]\d+)?|(?<![\p{L}\d])\.\d+)`
const CLOCK = String.raw`(?:\d\d:\d\d:\d\d[:;]\d\d|\d+(?::\d{1,2}){1,2}(?:[.,]\d+)?)`
const HOURS = String.raw`\d+\s?(?:h(?:(?:ou)?rs?)?|std|stunden?)(?!\p{L})\.?`
const MINUTES = String.raw`\d+\s?m(?:in(?:ut(?:en?|es?)|s)?)?(?!\p{L})\.?`
const SECONDS = String.raw`\d+(?:[.,]\d+)?\s?s(?:ec(?:ond)?s?|ek(?:unden?)?)?(?!\p{L})\.?`
const AND = String.raw`\s*(?:(?:und|and|&)\s*)?`
/** "1m30s", "1 h 2 min", "2 Min. 5 Sek." */
const PARTS = `(?:(?:${HOURS}(?:${AND}${MINUTES})?|${MINUTES})(?:${AND}${SECONDS})?)`
const UNIT = String.raw`(?:(?:ms|s(?:ec(?:ond)?s?|ek(?:unden?)?)?|min(?:ut(?:en?|es))?)(?![\p{L}\d])\.?|")`

/**
 * 12.5, "0:41", "2,0 s" and timecodes; text that follows a number is none of it. "1.05 min" are 63 seconds to some, and
 * 65 to others; "23'", "45+2" and "23. Minute" are counted from a kick-off that nobody knows.
 */
export const TIME = String.raw`(?!\d+[.,]\d\d\s?min)(?:${PARTS}|(?:${CLOCK}|${NUMBER})(?:\s?${UNIT})?)(?!:?\d|[.,/]\d|\s?%|\s?['′]|\s?\+\s?\d|\.?\s?min|\p{L}|\p{No})`

export const numberIn = (text: string): number => Number.parseFloat(text.replace(/\s/g, '').replace(',', '.'))

/** A time or a length in seconds. */
export function secondsIn(text: string, fps = 25): number {
  const [parts] = new RegExp(`^${PARTS}`, 'iu').exec(text) ?? []
  if (parts) {
    const partOf = (unit: string) =>
      numberIn(new RegExp(`([\\d.,]+)\\s?${unit}`, 'i').exec(parts)?.[1] ?? '0')
    return partOf('(?:h|std|stu)') * 3600 + partOf('m') * 60 + partOf('s(?!t)')
  }
  const [, value = '', unit = ''] = new RegExp(`^(${CLOCK}|${NUMBER})\\s?(${UNIT})?`, 'iu').exec(text) ?? []
  if (value.includes(':')) return parseTimecode(value, fps) ?? 0
  const seconds = numberIn(value)
  if (/^ms/i.test(unit)) return seconds / 1000
  return /^min/i.test(unit) ? seconds * 60 : seconds
}

interface Level {
  value: number
  /** The text without it. */
  rest: string
}

const DB = new RegExp(
  String.raw`(?:um\s+)?([+—-]?)\s?(${NUMBER})\s?(?:db|dezibel|decibels?|lu)(?![\p{L}\d])\.?`,
  'iu',
)

const QUIETER =
  /(?<!\p{L})(?:leiser|quieter|lower|weniger|reduc\p{L}*|senk\p{L}*|absenk\p{L}*|down|runter|minus)(?!\p{L})/iu

/** Decibels: "-6 dB", "6 dB leiser". */
export function decibelsIn(text: string): Level | null {
  const found = DB.exec(text)
  if (!found) return null
  const after = text.slice(found.index + found[0].length)
  const isDown = /[—-]/.test(found[1]!) || QUIETER.test(text.slice(0, found.index)) || QUIETER.test(after)
  const rest = text.slice(0, found.index) + after.replace(/^\s*(?:leiser|lauter|quieter|louder)/i, '')
  return { value: (isDown ? -1 : 1) * numberIn(found[2]!), rest }
}

const LOUDER =
  /(?<!\p{L})(?:lauter|louder|more|mehr|up|rais\p{L}*|increas\p{L}*|anheb\p{L}*|erhöh\p{L}*|plus)(?!\p{L})/iu

/** "von 100 % auf 50 %"; what stands behind the next word, as in "50 % (leiser als die Stimme)", says why. */
const SHARE = new RegExp(
  String.raw`(?:.*?((?:auf|to|bei|at)\s+))?([+-]?)\s?(${NUMBER})\s?(?:%|prozent|percent)(?:\s+\p{L}+)?`,
  'iu',
)

/** What a volume becomes: "50 %" of the usual one, "-20 %" and "20 % leiser" of today's. */
export function shareIn(text: string): { factor: number; isChange: boolean } | null {
  const found = SHARE.exec(text)
  if (!found) return null
  const [, to, sign, number = ''] = found
  const part = numberIn(number) / 100
  const said = text.slice(0, found.index + found[0].length)
  const isDown = sign === '-' || QUIETER.test(said)
  const isChange = !to && (sign !== '' || isDown || LOUDER.test(said))
  return { factor: isChange ? Math.max(0, 1 + (isDown ? -part : part)) : part, isChange }
}

const asRecord = (text: string): Record<string, unknown> | null => {
  const value = jsonOrNull(text)
  return isRecord(value) ? value : null
}

const betweenBraces = (text: string) => text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)

/** A record as it was written, or with the slips that people and language models make. */
export function recordIn(written: string, clean: string): Record<string, unknown> | null {
  const strict = asRecord(betweenBraces(written))
  if (strict) return strict
  const text = betweenBraces(clean)
    .replace(/\/\*.*?\*\//g, '')
    .replace(/([{,]\s*)([A-Za-z_]\w*)\s*:/g, '$1"$2":')
    .replace(/,\s*(?=[}\]])/g, '')
  return asRecord(text) ?? asRecord(text.replace(/(:\s*\d+),(\d+)(?=\s*[,}])/g, '$1.$2'))
}

/** The name of a file, without quotes and what is said about it. */
export function fileNameIn(text: string): string {
  const [, quoted] = /"([^"]+)"/.exec(text) ?? []
  const name =
    quoted ??
    /^.*?\.(?:png|jpe?g|webp|gif|mp4|mov|mkv|webm|m4v|wav|mp3)(?![\p{L}\d])/iu.exec(text)?.[0] ??
    text
  return name.replace(/^.*[/\\]/, '').trim()
}
