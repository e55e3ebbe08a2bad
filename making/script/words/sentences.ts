import { LETTERED, ORDINALS } from '@/common/speech'

// Their full stops end no sentence.
const ABBREVIATIONS = [
  'z. B.',
  'z.B.',
  'bzw.',
  'ca.',
  'etc.',
  'usw.',
  'd. h.',
  'd.h.',
  'u. a.',
  'u.a.',
  'Dr.',
  'Prof.',
  'e.g.',
  'i.e.',
  'vs.',
  'Mr.',
  'Mrs.',
  'Ms.',
  'St.',
  'No.',
  'approx.',
  'Nr.',
  'Mio.',
  'Mrd.',
  'geb.',
  'gest.',
  'inkl.',
  'exkl.',
  'zzgl.',
  'abzgl.',
  'sog.',
  'evtl.',
  'ggf.',
  'vgl.',
  'bspw.',
  'Tel.',
  'Str.',
  'Hr.',
  'Fr.',
  'Frl.',
  // What comes after them may end a sentence.
  'v. Chr',
  'n. Chr',
]
const ABBREVIATION = new RegExp(
  `(?<!\\p{L})(?:${ABBREVIATIONS.map((text) => text.replaceAll('.', '\\.')).join('|')})`,
  'gu',
)
/** "Bergstr. 5", "J. S. Bach" and "Anna F. Berger", but not "Vitamin C." */
const IN_NAMES = new RegExp(
  `\\p{L}str\\.(?=\\s\\d)|(?<!\\p{L})(?<!(?:${LETTERED})\\s)\\p{Lu}\\.(?=\\s\\p{Lu}(?:\\.|\\p{Ll}))`,
  'gu',
)
const POINT = '\ue000'
const closed = (text: string) => text.replaceAll('.', POINT)

const BETWEEN_SENTENCES = /(?<=[.!?…]["“”»«’'‘)]?)\s+(?=["„“”«»‚‘'(]?[\p{Lu}\d])/u

export const wordsOf = (text?: string | null): string[] => (text ?? '').split(/\s+/).filter(Boolean)

export function splitSentences(text?: string | null): string[] {
  const plain = (text ?? '').replace(/\s+/g, ' ').trim()
  return plain
    .replace(ABBREVIATION, closed)
    .replace(IN_NAMES, closed)
    .replace(ORDINALS, closed)
    .split(BETWEEN_SENTENCES)
    .map((sentence) => sentence.replaceAll(POINT, '.').trim())
    .filter(Boolean)
}

const QUOTED = /„[^“”"]*["“”]|“[^”]*”|"[^"]*"|»[^«]*«|«[^»]*»/g

/** What the teller says by themselves: others may speak in between, also over several sentences. */
export const withoutQuoted = (sentences: readonly string[]): string[] =>
  sentences
    .join(POINT)
    .replace(QUOTED, (said) => said.replace(/[^\ue000]/g, ''))
    .split(POINT)

/** Blocks between blank lines; without blank lines every line is one. */
export function splitParagraphs(text?: string | null): string[] {
  const plain = (text ?? '').replace(/\r\n?/g, '\n').trim()
  const blocks = plain.split(/\n\s*\n+/)
  return (blocks.length > 1 ? blocks : plain.split('\n')).map((block) => block.trim()).filter(Boolean)
}

/** The longest sentence that a listener follows. */
export const maxSentenceWords = (language?: string | null): number => (language === 'de' ? 22 : 24)

const CLAUSE_MARK = /[;:](?=\s)|(?<=\s)[—–-](?=\s)/g
const ENDED = /[.!?…]$/

/** Cuts a sentence that is far too long at the mark nearest to its middle. */
export function splitLongSentence(sentence: string, maxWords: number): string[] {
  const text = sentence.trim()
  if (wordsOf(text).length <= Math.ceil(1.8 * maxWords)) return [text]
  const points = [...text.matchAll(CLAUSE_MARK)].map(({ index }) => index + 1)
  const off = (point: number) => Math.abs(point - text.length / 2)
  const [point] = points.sort((a, b) => off(a) - off(b) || a - b)
  if (point === undefined) return [text]
  const start = text
    .slice(0, point)
    .trim()
    .replace(/[;:—–-]\s*$/, '')
    .trim()
  const end = text.slice(point).trim()
  if (wordsOf(start).length < 3 || wordsOf(end).length < 3) return [text]
  const parts = [ENDED.test(start) ? start : `${start}.`, end.charAt(0).toUpperCase() + end.slice(1)]
  return parts.flatMap((part) => splitLongSentence(part, maxWords))
}
