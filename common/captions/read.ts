import type { TimedWord } from './timed'

export interface ReadCaption {
  /** Seconds. */
  start: number
  end: number
  text: string
  /** Where the file says when each word is spoken. */
  words?: TimedWord[]
}

const TIME = String.raw`((?:\d+:)?\d{1,2}:\d{1,2}[.,]\d{1,3})`
const LINE = new RegExp(`${TIME}\\s*-->\\s*${TIME}`)
const WORD_TIME = new RegExp(`<${TIME}>`)

const seconds = (clock: string) =>
  clock
    .replace(',', '.')
    .split(':')
    .reduce((sum, part) => sum * 60 + Number(part), 0)

const ENTITIES = new Map(
  Object.entries({ amp: '&', lt: '<', gt: '>', nbsp: ' ', quot: '"', apos: "'", '#39': "'" }),
)
/** Without the marks of its look. */
const plain = (text: string) =>
  text.replace(/<[^>]*>|\{\\[^}]*\}/g, '').replace(/&(#?\w+);/g, (whole, name) => ENTITIES.get(name) ?? whole)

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
  return words
}

/** The captions of an SRT or WebVTT file, by time. */
export function readCaptions(file: string): ReadCaption[] {
  const blocks = file
    .replace(/^\uFEFF/, '')
    .replace(/\r\n?/g, '\n')
    .split(/\n{2,}/)
  return blocks
    .flatMap((block): ReadCaption[] => {
      const lines = block.split('\n')
      const at = lines.findIndex((line) => LINE.test(line))
      if (at < 0) return []
      const [start = 0, end = 0] = LINE.exec(lines[at]!)!.slice(1).map(seconds)
      const written = lines
        .slice(at + 1)
        .join('\n')
        .trim()
      const text = plain(written).trim()
      if (!text || !(end > start)) return []
      const words = wordsOf(written, start, end)
      return [{ start, end, text, ...(words && { words }) }]
    })
    .toSorted((a, b) => a.start - b.start)
}
