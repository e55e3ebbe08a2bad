/*
 * Styles a text word by word from the word settings in a clip's props. Each word first takes the
 * styles of the ranges it lies in, then the marking of the word being spoken, and last its
 * entrance by word times or a typewriter. Later steps overwrite earlier ones where they set the
 * same property. Word indexes count only parts that are not blank, while the blanks stay in the
 * result as parts of their own.
 */
import type { CSSProperties } from 'react'
import type { ClipAnimationPart, ClipProps, TimelineClip } from '@/common/project'
import { type ActiveWord, splitWords, type WordStyle } from '@/common/text'
import type { AnimatedTextUnit } from './types'
import { type WordAnimation, wordInStyle } from './wordIn'

type TextClip = Pick<TimelineClip, 'type' | 'animation' | 'props'>

interface WordProps {
  wordTimes?: readonly number[]
  wordStyles?: readonly WordStyle[]
  wordActive?: ActiveWord
  wordAnim?: WordAnimation
  bgBoxEnabled?: boolean
  bgBoxFollowsWords?: boolean
}

/**
 * The cast checks nothing, which is why times and ranges are tested for finite numbers where they
 * are used.
 */
const wordProps = (props: ClipProps | undefined) => (props ?? {}) as WordProps
const isText = (clip: TextClip) => clip.type === 'text'

export const hasWordTimes = (clip: TextClip) =>
  isText(clip) && Boolean(wordProps(clip.props).wordTimes?.length)
export const hasWordStyles = (clip: TextClip) =>
  isText(clip) && Boolean(wordProps(clip.props).wordStyles?.length)

const marksWords = ({ color, bg, restWeight, after }: ActiveWord) =>
  Boolean(color || bg || after || Number(restWeight) > 0)

/**
 * Both a visible mark and a list of times are needed, the same conditions under which
 * activeWordIndex finds a word.
 */
export function hasActiveWordHighlight(clip: TextClip): boolean {
  const { wordActive } = wordProps(clip.props)
  return isText(clip) && Boolean(wordActive && marksWords(wordActive) && wordActive.times?.length)
}

/**
 * With "clone", a word broken over two lines gets its padding and round corners on both parts.
 */
const highlight = (color: string): CSSProperties => ({
  background: color,
  padding: '0 0.12em',
  borderRadius: '0.08em',
  boxDecorationBreak: 'clone',
})

function rangeStyleAt(ranges: readonly WordStyle[] | undefined, word: number) {
  const unit: Pick<AnimatedTextUnit, 'outlineColor' | 'outlineWidth'> & { style: CSSProperties } = {
    style: {},
  }
  for (const range of ranges ?? []) {
    // Both ends belong to the range, so 2 to 4 covers three words; without a usable end it is a
    // single word. Ranges apply in list order, and a later one replaces just the properties it
    // sets.
    const last = Number.isFinite(range.to) ? range.to! : range.from
    if (!Number.isFinite(range.from) || word < range.from || word > last) continue
    if (range.color) unit.style.color = range.color
    if (range.outlineColor) unit.outlineColor = range.outlineColor
    // Compared with undefined because a width of 0 is a valid setting.
    if (range.outlineWidth !== undefined) unit.outlineWidth = range.outlineWidth
    if (range.bg) Object.assign(unit.style, highlight(range.bg))
    if (range.fontWeight) unit.style.fontWeight = range.fontWeight
    if (range.fontStyle) unit.style.fontStyle = range.fontStyle
    if (Number(range.scale) > 0) unit.style.fontSize = `${range.scale}em`
  }
  return unit
}

/** The first word counts as spoken before its time, so that a caption never stands without one. */
function activeWordIndex(active: ActiveWord | undefined, time: number): number {
  // −1 means that no word is marked.
  if (!active?.times?.length || !marksWords(active)) return -1
  // The small tolerance lets a word become active at its own start time despite rounding. With
  // starts at 0, 1 and 2, a time of 1.5 finds the third as the next and so marks the second. After
  // the last start the last word stays active.
  const later = active.times.findIndex((start) => start > time + 1e-6)
  return later < 0 ? active.times.length - 1 : Math.max(0, later - 1)
}

function wordTimeAt(times: readonly number[], word: number): number {
  // Words beyond the list share its last time, and an unusable time counts as 0.
  const time = Number(times[Math.min(word, times.length - 1)])
  return Number.isFinite(time) ? time : 0
}

/** How many words a typewriter has written. */
function typewrittenWords(count: number, time: number, entry: ClipAnimationPart): number {
  const length = Math.max(0.001, (entry.durationMs || 1000) / 1000)
  const elapsed = time - (entry.delayMs ?? 0) / 1000
  // The first word stands as soon as the delay is over. Of 5 words in 1 second, 3 are written at
  // 0.4 seconds. The tiny addition keeps rounding from holding a word back.
  return elapsed < 0 ? 0 : Math.min(count, Math.floor((elapsed / length) * count + 1e-6) + 1)
}

/** The parts of a text whose words come, are coloured or are marked one by one, at a time after its start. */
export function wordLevelStyles(
  text: string,
  time: number,
  props: ClipProps | undefined,
  typewriter?: ClipAnimationPart | null,
): AnimatedTextUnit[] {
  const { wordTimes, wordStyles, wordActive, wordAnim, ...box } = wordProps(props)
  const times = wordTimes?.length ? wordTimes : null
  const boxGrows = box.bgBoxEnabled && box.bgBoxFollowsWords
  const parts = splitWords(text)
  const isWord = (part: string | undefined) => /\S/.test(part ?? '')
  // Word times take precedence over a typewriter. With neither, Infinity means that no word is
  // late.
  const written =
    typewriter && !times ? typewrittenWords(parts.filter(isWord).length, time, typewriter) : Infinity
  const isLate = (index: number) => (times ? wordTimeAt(times, index) > time : index >= written)

  const active = activeWordIndex(wordActive, time)
  // The line number of each word, used only to tell whether two words share a line; several breaks
  // in one blank part therefore count once.
  const lines: number[] = []
  let line = 0
  for (const part of parts) {
    if (isWord(part)) lines.push(line)
    else if (part.includes('\n')) line++
  }

  let word = 0
  return parts.map((part): AnimatedTextUnit => {
    // A blank takes the index of the word after it, so the two disappear together. Blanks at the
    // end get an index past the last word, which the check below leaves visible.
    const index = isWord(part) ? word++ : word
    // In a box that grows, late words must take up no room. Elsewhere they are merely transparent,
    // so the layout does not move as they appear.
    const away = boxGrows && index < lines.length && isLate(index) ? { display: 'none' } : null
    if (away || !isWord(part)) return { text: part, style: away ?? {}, transforms: {} }
    const { style, ...outline } = rangeStyleAt(wordStyles, index)
    if (active >= 0 && wordActive) {
      // The rest weight goes to words on lines other than that of the active word.
      if (Number(wordActive.restWeight) > 0 && lines[index] !== lines[active])
        style.fontWeight = wordActive.restWeight
      if (index > active && wordActive.after) style.color = wordActive.after
      if (index === active && wordActive.color) style.color = wordActive.color
      // Its ground reaches over the blanks beside it, so that the other words stay where they are.
      if (index === active && wordActive.bg)
        Object.assign(style, highlight(wordActive.bg), { margin: '0 -0.12em' })
    }
    // The entrance is assigned last, and needs inline-block for its transforms to act. Words
    // before their time are hidden by wordInStyle; the typewriter has no entrance and just hides
    // them.
    if (times)
      Object.assign(
        style,
        { display: 'inline-block' },
        wordInStyle(time - wordTimeAt(times, index), wordAnim),
      )
    else if (isLate(index)) style.opacity = 0
    return { text: part, style, transforms: {}, ...outline }
  })
}
