/*
 * Cuts timed words into caption cues. Words are first grouped at sentence ends and forced breaks,
 * then each group is split where the summed cost is least, and the pieces are put together as text
 * with a time per word. Only at the end, when the cues are sorted by start, are their ends fitted
 * to their neighbours. Times are seconds throughout.
 */
import { thousandths } from '@/common/basics'
import { joinWords } from '../text/wordTimes'
import { type CaseMap, restoreWordCase } from './caseMap'
import { cleanCaptionWord, isSentenceEnd, isStopWithin, WEAK_END_WORDS, WEAK_START_WORDS } from './words'

/** A spoken word with its punctuation; times in seconds. */
export interface CaptionWord {
  text: string
  start: number
  end: number
  /** A caption must begin with this word. */
  breakBefore?: boolean
  /**
   * When given, it wins over what hardGroups finds out from the word before.
   */
  sentenceStart?: boolean
}

export interface CaptionCue {
  text: string
  start: number
  end: number
  /** For each word of the text, the seconds from the caption's start at which it is spoken. */
  wordTimes: number[]
}

interface SegmentOptions {
  caseMap?: CaseMap | null
  maxChars?: number
  keepPunctuation?: boolean
}

const DEFAULT_WORDS = 7
/**
 * How many words a caption may have beyond the wanted number, at a cost, to avoid a worse cut.
 */
const SPARE_WORDS = 2
const SINGLE_WORD_PAUSE_S = 0.3
const GOOD_PAUSE_S = 0.7
const AFTER_S = 0.15
const SHORTEST_S = 0.3
const LEAST_S = 0.01

/**
 * Weights that costOf adds up; the negative one is a reward. A weak ending costs more than both
 * spare words together, so a caption rather grows than stops there.
 */
const COST = { caption: 3, overlongWord: 8, odd: 0.2, alone: 1, weakEnd: 100, weakStart: 20, pause: -8 }

type Word = CaptionWord & { clean: string; sentenceStart: boolean }

/** Sums of times differ in their last digits, and many pauses are just as long as one that counts. */
const pauseBetween = (word: CaptionWord, next: CaptionWord) => thousandths(next.start - word.end)

/** Sentences and forced breaks; no caption reaches over one. */
function hardGroups(words: readonly CaptionWord[], perCaption: number): Word[][] {
  const groups: Word[][] = []
  let previous: CaptionWord | undefined
  const texts = words.map(({ text }) => String(text ?? '').trim())
  // Marks stops that do not end a sentence; without this they would open a new group.
  const goesOn = texts.map((_, at) => isStopWithin(texts, at))
  for (const [index, word] of words.entries()) {
    const afterEnd = previous !== undefined && isSentenceEnd(previous.text) && !goesOn[index - 1]
    // A one-word caption may still grow to get past a weak ending, but not across a pause of 0.3
    // s.
    const afterPause = perCaption === 1 && previous && pauseBetween(previous, word) >= SINGLE_WORD_PAUSE_S
    if (!previous || word.breakBefore || afterEnd || afterPause) groups.push([])
    // A forced break alone begins no sentence, so this does not simply follow the groups.
    const sentenceStart = word.sentenceStart ?? (!previous || afterEnd)
    const clean = cleanCaptionWord(word.text) + (goesOn[index] ? '.' : '')
    groups.at(-1)!.push({ ...word, sentenceStart, clean })
    previous = word
  }
  return groups
}

const lengthOf = (words: Word[]) => joinWords(words.map((word) => word.clean).filter(Boolean)).length

/** "z." and "John F." want the next word, too. */
const isWeakEnd = ({ clean }: Word) => WEAK_END_WORDS.has(clean.toLowerCase()) || /^\p{L}\.$/u.test(clean)

function costOf(group: Word[], from: number, to: number, perCaption: number): number {
  const count = to - from
  const isLast = to === group.length
  const next = group[to]
  // Eight words at seven per caption, without weak words or pauses: one caption costs 3 + 0.2 + 8
  // = 11.2, seven and one 8.2, six and two 7.2.
  let cost = COST.caption + COST.odd * Math.abs(count - perCaption)
  cost += COST.overlongWord * Math.max(0, count - perCaption)
  if (count === 1 && perCaption > 1) cost += COST.alone
  // The end of a group is not charged, since no caption may reach beyond it anyway.
  if (!isLast && isWeakEnd(group[to - 1]!)) cost += COST.weakEnd
  if (from > 0 && WEAK_START_WORDS.has(group[from]!.clean.toLowerCase())) cost += COST.weakStart
  if (next && pauseBetween(group[to - 1]!, next) >= GOOD_PAUSE_S) cost += COST.pause
  return cost
}

/** Cuts a group into captions at the least cost, found from its shorter beginnings. */
function splitCaptionGroup(group: Word[], perCaption: number, maxChars: number): Word[][] {
  // Entry n holds the least cost of captioning the first n words and where the last of those
  // captions begins.
  const best: { cost: number; from: number }[] = [{ cost: 0, from: 0 }]
  for (let to = 1; to <= group.length; to++) {
    let choice = { cost: Number.POSITIVE_INFINITY, from: to - 1 }
    for (let from = Math.max(0, to - perCaption - SPARE_WORDS); from < to; from++) {
      // A single word is let through at any length, so there is a choice for every beginning and
      // the walk back cannot break off.
      if (to - from > 1 && lengthOf(group.slice(from, to)) > maxChars) continue
      const cost = best[from]!.cost + costOf(group, from, to, perCaption)
      // On equal cost the later start wins: four and four, five and three, and six and two all
      // cost 7.2, and six and two is taken. The tiny margin absorbs rounding.
      if (cost <= choice.cost + 1e-9) choice = { cost, from }
    }
    best.push(choice)
  }
  const captions: Word[][] = []
  for (let to = group.length; to > 0; to = best[to]!.from) captions.unshift(group.slice(best[to]!.from, to))
  return captions
}

function assemble(words: Word[], { caseMap, keepPunctuation }: SegmentOptions): CaptionCue | undefined {
  const pieces = words.flatMap((word) => {
    // One word can hold several parts, such as a name before it; they share its start. A word
    // cleaned to nothing leaves no part, and a caption without parts is dropped.
    const parts = word.clean.split(' ').filter(Boolean)
    const isClosed = word.clean.endsWith('.')
    const closing = keepPunctuation && !isClosed ? (/[.,?!]+$/.exec(word.text.trim())?.[0] ?? '') : ''
    const opening = (keepPunctuation && /^[¿¡]+/.exec(word.text.trim())?.[0]) || ''
    return parts.map((text, index) => ({
      text,
      before: index === 0 ? opening : '',
      after: index === parts.length - 1 ? closing : '',
      start: word.start,
      sentenceStart: index === 0 && word.sentenceStart,
    }))
  })
  const [first] = pieces
  if (!first) return undefined
  const text = joinWords(
    pieces.map(({ text: word, before, after, sentenceStart }, index) => {
      const place = { caseMap, prev: pieces[index - 1]?.text, next: pieces[index + 1]?.text, sentenceStart }
      return before + restoreWordCase(word, place) + after
    }),
  )
  // Keeps the word times from running backwards when a word starts before an earlier one.
  let latest = 0
  const wordTimes = pieces.map((piece) => {
    latest = Math.max(latest, thousandths(piece.start - first.start))
    return latest
  })
  const end = Math.max(first.start, words.at(-1)!.end) + AFTER_S
  return { text, start: first.start, end, wordTimes }
}

/** Cuts spoken words into captions that end where people pause and not in the middle of a phrase. */
export function segmentCaptions(
  words: readonly CaptionWord[],
  wordsPerCaption = DEFAULT_WORDS,
  options: SegmentOptions = {},
): CaptionCue[] {
  const rounded = Math.round(wordsPerCaption)
  const perCaption = Number.isNaN(rounded) ? 1 : Math.max(1, rounded)
  // Zero, negative or absent means no limit.
  const maxChars = options.maxChars && options.maxChars > 0 ? options.maxChars : Number.POSITIVE_INFINITY
  const cues = hardGroups(words, perCaption)
    .flatMap((group) => splitCaptionGroup(group, perCaption, maxChars))
    .map((caption) => assemble(caption, options))
    .filter((cue) => cue !== undefined)
    // Two people may talk at the same time.
    .sort((a, b) => a.start - b.start)
  return cues.map((cue, index) => {
    const next = cues[index + 1]?.start ?? Number.POSITIVE_INFINITY
    // The next start beats the shortest length. Words from 2.0 to 2.1 end at 2.25, are stretched
    // to 2.3, and are cut to 2.2 if the next caption begins there.
    const end = Math.min(next, Math.max(cue.end, cue.start + SHORTEST_S))
    // Where two begin together the cut would leave no length at all, so 0.01 s remains, even if it
    // overlaps the next.
    return { ...cue, end: Math.max(end, cue.start + LEAST_S) }
  })
}
