import { timedWords } from '../captions/timed'
import { captionTitle } from '../captions/title'
import type { ClipProps, TimelineClip } from '../project/clip'
import type { Keyframe } from '../project/keyframe'
import { sharedWords, timesForText, wordsIn } from './wordTimes'

type Said = Pick<TimelineClip, 'title' | 'props' | 'captionData' | 'sourceTextKeyframes' | 'keyframes'>
type Moment = Pick<Keyframe<unknown>, 'time' | 'value'>

/** Texts that follow each other in one title. */
const momentsOf = ({ sourceTextKeyframes, keyframes }: Said): readonly Moment[] =>
  sourceTextKeyframes?.length ? sourceTextKeyframes : (keyframes?.content ?? [])

const reachedAt = (moments: readonly Moment[], time: number) =>
  moments.findLastIndex((moment, index) => index === 0 || moment.time <= time)

/** What a clip says in the picture, at a time after its start. */
export function textOf(clip: Said, time = 0): string {
  const { captionData, props, title } = clip
  if (captionData) return captionData.text ?? ''
  const moments = momentsOf(clip)
  const reached = reachedAt(moments, time)
  const said = String(moments[reached]?.value ?? '')
  // Only the first one stands for the clip's own text when it is empty; later ones clear the title.
  return reached > 0 ? said : said || String(props?.text || title || '')
}

/** All that a clip says, each text with the time after its start from which it stands. */
export function textsOf(clip: Said): { time: number; text: string }[] {
  const moments = clip.captionData ? [] : momentsOf(clip)
  // A clip that was cut knows those before it, too.
  const later = moments.slice(1).flatMap(({ time }) => (time > 0 ? [time] : []))
  return [0, ...later].map((time) => ({ time, text: textOf(clip, time) }))
}

/** A text as somebody has changed it, with what others have written in it meanwhile. */
export function textWithBoth(before: string, own: string, theirs: string): string {
  const [old = [], mine = [], now = []] = [before, own, theirs].map((text) => text.split(/(\s)/))
  const [first, last] = sharedWords(old, mine)
  const written = mine.slice(first, mine.length - last)
  const [same, sameEnd] = sharedWords(old, now)
  const [isBefore, isBehind] = [sameEnd >= old.length - first, same >= old.length - last]
  // Who has written anew what the other has changed keeps it behind that.
  if (!isBefore && !isBehind) return `${theirs}\n${written.join('')}`
  const at = isBehind ? first : first + now.length - old.length
  return now.toSpliced(at, old.length - last - first, ...written).join('')
}

/** The look of some words of a text, from one to another, both included and counted from 0. */
export interface WordStyle {
  from: number
  to?: number
  color?: string
  outlineColor?: string
  outlineWidth?: number
  bg?: string
  fontWeight?: string | number
  fontStyle?: string
  scale?: number
}

/** The word that is being spoken. */
export interface ActiveWord {
  color?: string
  bg?: string
  /** Weight of the lines that are not spoken now. */
  restWeight?: number
  /** Colour of the words still to come. */
  after?: string
  times?: readonly number[]
}

/** What a title keeps for its single words. */
export interface WordProps {
  wordStyles?: readonly WordStyle[] | null
  wordTimes?: readonly number[] | null
  wordActive?: ActiveWord | null
}

/** Looks of single words go with these, wherever others come in or go. */
function restyled(ranges: readonly WordStyle[], before: string, text: string): WordStyle[] {
  const [old, now] = [wordsIn(before), wordsIn(text)]
  const [first, last] = sharedWords(old, now)
  const [oldEnd, end] = [old.length - last, now.length - last]
  const placeOf = (word: number, most: number) =>
    word < first || word >= old.length ? word : word < oldEnd ? Math.min(word, most) : word + end - oldEnd
  return ranges.flatMap((range) => {
    const { from, to = from } = range
    // Others may have come both before and behind them, and the same words may be there twice.
    const said = old.slice(from, to + 1)
    const placesIn = (words: string[]) =>
      words.flatMap((_, at) => (said.every((word, i) => word === words[at + i]) ? first + at : []))
    const start = placesIn(now.slice(first, end))[placesIn(old.slice(first, oldEnd)).indexOf(from)]
    if (start !== undefined) return [{ ...range, from: start, to: start + to - from }]
    if (first + last === 0) return [range]
    const moved = { from: placeOf(from, end), to: placeOf(to, end - 1) }
    return moved.to < moved.from ? [] : [{ ...range, ...moved }]
  })
}

/** What belongs to single words stays with them: their looks, and when they come or are lit. */
function forWords(clip: TimelineClip, before: string, text: string): ClipProps {
  const { wordStyles, wordTimes, wordActive } = (clip.props ?? {}) as WordProps
  const timesOf = (times: readonly number[], usual?: number) =>
    timesForText(times, [before, text], clip.duration, usual)
  return {
    ...(wordStyles?.length && { wordStyles: restyled(wordStyles, before, text) }),
    ...(wordTimes?.length && { wordTimes: timesOf(wordTimes) }),
    // Written anew, they are spoken over the whole clip.
    ...(wordActive?.times?.length && {
      wordActive: { ...wordActive, times: timesOf(wordActive.times, clip.duration) },
    }),
  }
}

/** A clip that is called by its words goes on to be; an emptied one has no name, which would be read in their place. */
function renamed({ title }: TimelineClip, before: string, text: string): Partial<TimelineClip> {
  if (title === before || !text) return { title: text }
  return title && title === captionTitle(before) ? { title: captionTitle(text) } : {}
}

/** Who writes other words altogether has translated a caption, and nobody knows into which language. */
function languageAfter(before: string, text: string): { language?: undefined } {
  const old = wordsIn(before.toLowerCase())
  return wordsIn(text.toLowerCase()).some((word) => old.includes(word)) ? {} : { language: undefined }
}

function withCaption(clip: TimelineClip, text: string): TimelineClip {
  const { words, text: before = '' } = clip.captionData ?? {}
  const said = timedWords(text, clip.duration, words)
  // What is written after it was emptied is lit again.
  const times = words?.length && {
    words: said.length > 0 ? said : [{ text: '', start: 0, end: clip.duration }],
  }
  return { ...clip, captionData: { ...clip.captionData, text, ...times, ...languageAfter(before, text) } }
}

function withOwnText(clip: TimelineClip, text: string): TimelineClip {
  const before = String(clip.props?.text ?? '')
  const language = clip.props?.language && languageAfter(before, text)
  return { ...clip, props: { ...clip.props, text, ...forWords(clip, before, text), ...language } }
}

/** Another text at one place of those that follow each other. What is typed up to there letter by letter is typed anew. */
function withMoment(clip: TimelineClip, reached: number, text: string): TimelineClip {
  const texts = momentsOf(clip).map(({ value }) => String(value))
  const first = texts.findLastIndex((said, at) => at < reached && !texts[at + 1]!.startsWith(said)) + 1
  const [steps, { length }] = [reached - first + 1, texts[reached]!]
  // Digits that stand still for a while are not typed.
  const isTyped = steps > 3 && length <= 2 * steps && texts[first]!.length < Math.min(Math.max(length, 2), 3)
  const from = isTyped ? first : reached
  const lettersAt = (at: number) => Math.ceil((text.length * (at - from + 1)) / (reached - from + 1))
  const changed = <Value>(list: readonly { time: number; value: Value }[]) =>
    list.map((moment, at) =>
      at < from || at > reached ? moment : { ...moment, value: text.slice(0, lettersAt(at)) as Value },
    )
  const { sourceTextKeyframes, keyframes } = clip
  // An empty first moment would show the clip's own text.
  const said = from === 0 && !text ? withOwnText(clip, '') : clip
  if (sourceTextKeyframes?.length) return { ...said, sourceTextKeyframes: changed(sourceTextKeyframes) }
  return { ...said, keyframes: { ...keyframes, content: changed(keyframes!.content!) as Keyframe[] } }
}

/** The clip with other words, written where they are read at that time after its start. */
export function withText(clip: TimelineClip, text: string, time = 0): TimelineClip {
  const named = { ...clip, ...renamed(clip, textOf(clip, time), text) }
  if (clip.captionData) return withCaption(named, text)
  const reached = reachedAt(momentsOf(clip), time)
  const keyed = reached < 0 ? named : withMoment(named, reached, text)
  return reached > 0 ? keyed : withOwnText(keyed, text)
}

export function withTexts(clip: TimelineClip, change: (text: string) => string): TimelineClip {
  const { captionData, props } = clip
  if (captionData) {
    const { text } = captionData
    return !text || change(text) === text ? clip : withText(clip, change(text))
  }
  const own = props?.text
  const isOther = typeof own === 'string' && change(own) !== own
  const next = isOther ? withOwnText({ ...clip, ...renamed(clip, own, change(own)) }, change(own)) : clip
  const isSaid = ({ value }: Moment) => typeof value === 'string' && change(value) !== value
  return momentsOf(clip).reduce(
    (said, moment, at) => (isSaid(moment) ? withMoment(said, at, change(String(moment.value))) : said),
    next,
  )
}
