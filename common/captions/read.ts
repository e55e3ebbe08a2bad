import { countWords } from '../text/wordTimes'
import type { Cue } from './cue'
import { oldCodeOf } from './oldCodes'
import { inWholeWords, type TimedWord } from './timed'

export interface ReadCaption extends Cue {
  /** Where the file says when each word is spoken. */
  words?: TimedWord[]
  /** Where the file says that it stands; at the bottom when absent. */
  position?: 'top' | 'center'
}

const TIME = String.raw`((?:\d{1,4}:)?\d{1,2}:\d{1,2}(?:[.,]\d{1,3})?)`
const LINE = new RegExp(`${TIME}\\s{0,20}-->\\s{0,20}${TIME}(.*)`)
/** In percent; a picture has room for about so many. */
const LINE_SHARE = 100 / 15
const WORD_TIME = new RegExp(`<${TIME}>`)

const seconds = (clock: string) =>
  clock
    .replace(',', '.')
    .split(':')
    .reduce((sum, part) => sum * 60 + Number(part), 0)

const ENTITIES = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    nbsp: ' ',
    quot: '"',
    apos: "'",
    lrm: '\u200E',
    rlm: '\u200F',
  }),
)
const letterOf = (whole: string, name: string) => {
  const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1))
  if (!name.startsWith('#')) return ENTITIES.get(name) ?? whole
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
}
/** Without the marks of its look, and how its signs are read. What only resembles one, such as "<Enter>", was written. */
const plain = (text: string) =>
  text
    .replace(/<r[pt]>[^<]*/gi, '')
    .replace(/<\/?(?:[bcipsuv]|br|div|em|font|lang|r[pt]|ruby|span|strong|su[bp])\b[^<>]*>/gi, '')
    .replace(/<[\d:.,]+>|\{\\[^{}]*\}/g, '')
    // How some other caption files begin a new line.
    .replaceAll('\\N', '\n')
    .replace(/&(#?\w{1,32});/g, letterOf)

/** Words that stand behind times of their own, as karaoke files have them. */
function wordsOf(written: string, start: number, end: number): TimedWord[] | undefined {
  const [first = '', ...timed] = written.split(WORD_TIME)
  if (timed.length === 0) return undefined
  const words: TimedWord[] = []
  const add = (text: string, from: number, to: number) => {
    for (const word of plain(text).match(/\S+/g) ?? []) words.push({ text: word, start: from, end: to })
  }
  const timeAt = (index: number) =>
    index < timed.length ? Math.max(0, seconds(timed[index]!) - start) : end - start
  add(first, 0, timeAt(0))
  for (let i = 0; i < timed.length; i += 2) add(timed[i + 1]!, timeAt(i), timeAt(i + 2))
  return inWholeWords(words)
}

/** Marks of its place count it as keys of a phone do; settings behind the times as lines from the top, or a share of the height. */
function positionOf(settings: string, written: string): ReadCaption['position'] {
  const key = Number(/\{\\an([1-9])/.exec(written)?.[1] ?? 0)
  const [, line, share] = /(?:^|\s)line:(\d{1,3})(?:\.\d+)?(%?)/.exec(settings) ?? []
  const height = line === undefined ? 100 : share ? Number(line) : Number(line) * LINE_SHARE
  return key > 6 || height < 34 ? 'top' : key > 3 || height < 67 ? 'center' : undefined
}

/** A longer one would overflow the expression's stack. */
const isNumberLine = (line = '') => /^\d{1,20}$/.test(line.trim())

/** What stands below the times of a caption. Not every program leaves an empty line before the next one. */
function writtenBelow(lines: readonly string[], hasNext: boolean): string {
  // Some keep an empty first line with blanks.
  const first = lines.findIndex((line) => line === '' || line.trim() !== '')
  const rest = lines.slice(Math.max(0, first))
  const end = rest.findIndex((line) => line.trim() === '')
  const written = end < 0 ? rest : rest.slice(0, end)
  const isNumber = end < 0 && hasNext && isNumberLine(written.at(-1))
  return (isNumber ? written.slice(0, -1) : written).join('\n').trim()
}

/** Where all captions are numbered, one ends at the number of the next, not at an empty line in the middle. */
function numberedBelow(lines: readonly string[], hasNext: boolean): string {
  const written = hasNext ? lines.slice(0, -1) : lines
  return written.filter((line) => line.trim() !== '').join('\n')
}

/** Several pages are no caption, and no preview draws them. */
const LONGEST = 10_000

/** Shorter ones only hold a line until the next caption repeats it. */
const MOMENT_S = 0.05

/**
 * Captions that a machine wrote word by word roll upwards: each begins with the last line of the one before, which
 * stands alone for a moment in between. Elsewhere a line that comes twice is said twice.
 */
function withoutRepeats(captions: ReadCaption[]): ReadCaption[] {
  const lastLine = (caption?: ReadCaption) => caption?.text.split('\n').at(-1)
  const isHold = ({ start, end, text }: ReadCaption, index: number) =>
    end - start < MOMENT_S && text === lastLine(captions[index - 1])
  if (!captions.some(isHold)) return captions
  return captions.flatMap((caption, index) => {
    if (isHold(caption, index)) return []
    const [first = '', ...others] = caption.text.split('\n')
    if (others.length === 0 || first !== lastLine(captions[index - 1])) return caption
    const words = caption.words?.slice(countWords(first))
    return { ...caption, text: others.join('\n'), ...(words && { words }) }
  })
}

export function readCaptions(file: string): ReadCaption[] {
  const lines = file.normalize().replace(/\r\n?/g, '\n').split('\n')
  const times = lines.flatMap((line, index) => (LINE.test(line) ? [index] : []))
  const hasNumber = (at = 0) => isNumberLine(lines[at - 1])
  const areCounted = !/^\uFEFF?WEBVTT/.test(file) && hasNumber(times[0])
  // Among numbered ones, "10:30 --> 11:00" below something else was written.
  const isTime = (at: number) => hasNumber(at) || !lines[at - 1]!.trim() || /[.,]\d+ *-->/.test(lines[at]!)
  const places = areCounted ? times.filter(isTime) : times
  const isNumbered = areCounted && times.every(hasNumber)
  const textBelow = isNumbered ? numberedBelow : writtenBelow
  const captions = places
    .flatMap((at, index): ReadCaption[] => {
      const next = places[index + 1]
      const [, from = '', to = '', settings = ''] = LINE.exec(lines[at]!)!
      const [start, end] = [seconds(from), seconds(to)]
      const written = textBelow(lines.slice(at + 1, next), next !== undefined)
      const text = plain(written).trim()
      if (!text || text.length > LONGEST || !(end > start)) return []
      const words = wordsOf(written, start, end)
      const position = positionOf(settings, written)
      return [{ start, end, text, ...(words && { words }), ...(position && { position }) }]
    })
    .toSorted((a, b) => a.start - b.start)
  return withoutRepeats(captions)
}

/** The text of a caption file. Many were written before everybody agreed on one code for letters. */
export function captionFileContent(bytes: ArrayBuffer, language?: string): string {
  // Wide letters begin with a mark of their order, or have a zero beside the first number.
  const [first = 1, second = 1] = new Uint8Array(bytes.slice(0, 2))
  if (second === 0 || (first === 0xff && second === 0xfe)) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0 || (first === 0xfe && second === 0xff)) return new TextDecoder('utf-16be').decode(bytes)
  const text = new TextDecoder().decode(bytes)
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  // Where most of them are right, one is damaged.
  const isOld = count(/\uFFFD/g) > count(/[\u0080-\uFFFC]/g)
  const code = isOld && oldCodeOf(bytes, language)
  return code ? new TextDecoder(code).decode(bytes) : text
}
