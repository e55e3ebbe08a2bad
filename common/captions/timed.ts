import { inRuns } from '../basics'
import { joinWords, lettersIn, sharedWords, splitWords, wordsIn } from '../text/wordTimes'

/** A word of a caption; seconds from the caption's start. */
export interface TimedWord {
  text: string
  start: number
  end: number
}

export interface CaptionStyle {
  position?: 'top' | 'center' | 'bottom'
  alignment?: 'left' | 'center' | 'right'
  font?: string
  /** 24 is three percent of the film's width. */
  size?: number
  color?: string
  background?: string
  highlightColor?: string
  /** Words keep their times while none of them lights up. */
  isLit?: boolean
}

/** What a caption says and how; its lines apart. */
export interface CaptionData {
  text?: string
  words?: TimedWord[]
  style?: CaptionStyle
  /** In which it is written, as a code such as "de"; unknown for captions of earlier versions. */
  language?: string
}

export const CAPTION_STYLE = {
  position: 'bottom',
  alignment: 'center',
  font: 'Arial, sans-serif',
  size: 24,
  color: '#FFFFFF',
  background: 'rgba(0, 0, 0, 0.7)',
  highlightColor: '#FFD700',
  isLit: true,
} as const satisfies Required<CaptionStyle>

/** Where no blanks tell words apart, those that listen often write down single signs of them. */
export const inWholeWords = <Word extends TimedWord>(words: readonly Word[]): Word[] =>
  inRuns(words, (run, { text }) => !/\s/.test(joinWords([run.at(-1)!.text, text]))).flatMap((run) => {
    const signs = run.flatMap((word) => Array<Word>(word.text.length).fill(word))
    let next = 0
    return run.length === 1
      ? run
      : wordsIn(joinWords(run.map(({ text }) => text))).map((text) => {
          const first = signs[next]!
          next += text.length
          return { ...first, text, end: signs[next - 1]!.end }
        })
  })

/** Nobody says a dash or a quote that stands alone. */
const SPOKEN = /[\p{L}\p{N}\p{S}%&]/u

/** Words over a stretch of time, each as long as it is written. */
export function spreadWords(words: readonly string[], from: number, to: number, timed = /./): TimedWord[] {
  const lengthOf = (word: string) => (timed.test(word) ? word.length + 1 : 0)
  const letters = words.reduce((sum, word) => sum + lengthOf(word), 0) || 1
  let spoken = 0
  return words.map((word) => {
    const start = from + (spoken / letters) * (to - from)
    spoken += lengthOf(word)
    return { text: word, start, end: from + (spoken / letters) * (to - from) }
  })
}

/** Seconds; less would be no time to say a word. */
const SHORTEST = 0.15
/** Share of an even pace that words get at least which are written on at the end. */
const PACE = 0.8

/** The words of a caption with their times; what was known of those that are still said stays. */
export function timedWords(text: string, duration: number, known: readonly TimedWord[] = []): TimedWord[] {
  const words = wordsIn(text)
  if (known.length === words.length) return known.map((word, index) => ({ ...word, text: words[index]! }))
  const [old, now] = [known.map((word) => lettersIn(word.text)), words.map(lettersIn)]
  const end = now.findIndex((_, at) => old.every((word, i) => word === now[at + i])) + old.length
  // Others have come both before and behind them.
  if (end > old.length && end < now.length)
    return timedWords(text, duration, timedWords(words.slice(0, end).join(' '), duration, known))
  let [first, last] = sharedWords(old, now)
  const from = () => known[first - 1]?.end ?? 0
  const to = () => known[known.length - last]?.start ?? duration
  const isWrittenOn = first === known.length
  const least = isWrittenOn ? (PACE * duration) / words.length : SHORTEST
  // Words that came where there was no pause share the time of their neighbours.
  while (first + last > 0 && to() - from() < least * (words.length - first - last))
    first > 0 ? first-- : last--
  const others = spreadWords(words.slice(first, words.length - last), from(), to(), SPOKEN)
  const timed = [...known.slice(0, first), ...others, ...known.slice(known.length - last)]
  return timed.map((word, index) => ({ ...word, text: words[index]! }))
}

/** When each word of a caption lights up; one from a file doesn't know it. */
export const litWords = ({ text = '', words = [] }: CaptionData, duration: number): TimedWord[] =>
  words.length > 0 ? words : timedWords(text, duration)

/** What another speaker says begins with a dash. */
const BREAK = /\n(?!\s*[-–—])/g

/** Files break their lines for a wide film. Where one has no room, all of them are left to break anew. */
export const withRoomForLines = (text: string, hasRoom: (line: string) => boolean): string =>
  !text.includes('\n') || text.split('\n').every(hasRoom) ? text : text.replace(BREAK, ' ')

/** What follows each word of a caption: the text's own line breaks, else blanks where it has them. */
export function wordGaps(text: string, count: number): string[] {
  const gaps = splitWords(text.trim()).flatMap((part, index, parts) => {
    const next = parts[index + 1] ?? ' '
    return /\S/.test(part) ? [next.includes('\n') ? '\n' : /\S/.test(next) ? '' : ' '] : []
  })
  return gaps.length === count ? gaps : Array(count).fill(' ')
}
