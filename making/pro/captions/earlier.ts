import { filterValues, groupedBy, inCapitals, mostOf, sum } from '@/common/basics'
import type { ResponsiveAnchor } from '@/common/captions'
import { clipsOfPart } from '@/common/plan'
import { type ClipProps, canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import { type ActiveWord, countWords, type WordStyle } from '@/common/text'
import type { CaptionRequest } from './request'

/** What each caption has for itself. */
const OWN = ['text', 'responsive', 'wordTimes', 'wordAnim', 'wordActive', 'wordStyles'] as const

/** How wide the box is in which lines begin below each other, in pixels of the frame. */
const leftBoxOf = ({ textAlign, textBoxWidth }: ClipProps) =>
  textAlign === 'left' ? textBoxWidth : undefined

/** A colour that only one caption in ten has was given it by hand. */
const LEAST_SHARE = 0.1

/** Colours of speakers, of whom the first talks longest. */
function coloursOf(clips: readonly TimelineClip[]): string[] {
  const length = (some: readonly TimelineClip[]) => sum(some.map(({ duration }) => duration))
  return [...groupedBy(clips, ({ props }) => String(props?.color ?? ''))]
    .map(([colour, some]) => ({ colour, share: length(some) / length(clips) }))
    .filter(({ colour, share }) => colour && share > LEAST_SHARE)
    .toSorted((a, b) => b.share - a.share)
    .map(({ colour }) => colour)
}

const linesIn = (text: string) => text.split('\n').map(countWords)

/** The wish that the captions of a film were made from, as far as they show it, for those of its next cut. */
export function earlierCaptions(film: EditorState): CaptionRequest | null {
  const clips = clipsOfPart(film, 'caption').filter(({ runId, runPart }) => (runId ?? runPart) !== undefined)
  if (clips.length === 0) return null
  const props = clips.map((clip) => clip.props ?? {})
  const texts = props.map(({ text }) => String(text ?? ''))
  const counts = texts.map(linesIn)
  const [words, lines] = [Math.max(...counts.flat()), Math.max(...counts.map(({ length }) => length))]
  // Where few lines are full, letters were counted.
  const isByWords = counts.filter((one) => one.includes(words)).length * 2 >= counts.length
  const longest = Math.max(...texts.flatMap((text) => text.split('\n').map(({ length }) => length)))
  const colours = coloursOf(clips)
  const active = mostOf(props.map(({ wordActive }) => wordActive as ActiveWord | undefined))
  const keys = props.flatMap(({ wordStyles }) => (wordStyles ? [wordStyles as WordStyle[]] : []))
  const key = keys[0]?.find(({ scale }) => scale === undefined)
  const look = mostOf(
    props.map((one): ClipProps => {
      const own: readonly string[] = leftBoxOf(one) ? [...OWN, 'textAlign', 'textBoxWidth'] : OWN
      const { color, ...same } = filterValues(one, (_, name) => !own.includes(name))
      return colours.length > 1 ? same : { ...same, color: color as string | undefined }
    }),
  )
  const box = Number(mostOf(props.map(leftBoxOf)))
  return {
    words_per_line: words,
    ...(box > 0 && { align_left_pct: 50 * (1 - box / canvasOf(film).width) }),
    ...(lines > 1 && { lines }),
    ...(!isByWords && { chars_per_line: longest }),
    ...(texts.some((text) => /[.,!?]$/.test(text)) && { punctuation: true }),
    ...(texts.every((text) => text === inCapitals(text)) && { uppercase: true }),
    ...(props.every(({ wordTimes }) => Array.isArray(wordTimes) && wordTimes.every((time) => time === 0)) && {
      words_together: true,
    }),
    ...(colours.length > 1 && { speaker_colors: colours }),
    ...(active?.color && { active_word_color: active.color }),
    ...(active?.bg && { active_word_box: active.bg }),
    ...(active?.after && { unsaid_word_color: active.after }),
    ...(active?.restWeight && { rest_line_weight: active.restWeight }),
    ...(key?.color && { key_word_color: key.color }),
    ...(key?.bg && { key_word_box: key.bg }),
    ...(key && { key_words_per_cue: Math.max(...keys.map(({ length }) => length)) }),
    word_anim: mostOf(props.map(({ wordAnim }) => wordAnim as Record<string, unknown> | undefined)),
    earlier: { look, place: mostOf(props.map(({ responsive }) => responsive as ResponsiveAnchor)) },
  }
}
