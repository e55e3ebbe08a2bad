import { COMMON_WORDS, HONORIFICS, NAME_STOP_WORDS } from './words'

const GENERIC = /^(?:person|figure|man|woman|character|speaker)(\s*)([a-z0-9]{1,2})$/i

/** "Person A", "figure2": what an analysis calls people whom it does not know; "Mandy" is a name. */
export function isGenericLabel(text?: string | null): boolean {
  const [, between, mark = ''] = GENERIC.exec((text ?? '').trim()) ?? []
  return between !== undefined && (between !== '' || /^(?:\d+|[A-Z]+)$/.test(mark))
}

/** The letters of a name, however it is written. */
export const nameKey = (text?: string | null): string =>
  (text ?? '').toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

export function isNameLike(word: string): boolean {
  const name = word.replace(/^\P{L}+/u, '').replace(/[^\p{L}'’-]+$/u, '')
  if (name.length < 3 || !/^\p{Lu}/u.test(name) || /['’]/.test(name)) return false
  if ((name.match(/\p{Lu}/gu) ?? []).length > 1) return false
  const lower = name.toLowerCase()
  if (lower.endsWith('s') && COMMON_WORDS.has(lower.slice(0, -1))) return false
  return !NAME_STOP_WORDS.has(lower) && !COMMON_WORDS.has(lower)
}

const CAPITAL_WORD = "\\p{Lu}[\\p{L}'’-]*"
const INTRODUCED = new RegExp(
  `(?<!\\p{L})(?:I am|I['’]m|[Mm]y name is|[Ii]ch hei(?:ß|ss)e|[Mm]ein Name ist)\\s+(${CAPITAL_WORD}(?:\\s+${CAPITAL_WORD})?)`,
  'u',
)

/** The words with which somebody introduces themselves: "My name is …". */
export const introducedWords = (text: string): string[] => INTRODUCED.exec(text)?.[1]?.split(/\s+/) ?? []

const TITLES = HONORIFICS.join('|')

export const TITLED = new RegExp(`(?<!\\p{L})(${TITLES})\\.?\\s+(${CAPITAL_WORD})`, 'gu')

const LEADING_TITLES = new RegExp(`^(?:(?:${TITLES})(?:\\.\\s*|\\s+))+`, 'i')

export const withoutTitles = (name: string): string => name.trim().replace(LEADING_TITLES, '')
