import { sum } from '@/common/basics'
import { captionTitle, litWords, type TimedWord } from '@/common/captions'
import { clipEnd, type TimelineClip } from '@/common/project'
import { countWords, textOf, type WordProps, withText } from '@/common/text'
import { withEnd } from './edges'
import { joinClips } from './join'

/** The words of all, at their times from the first one's start; null where no word is lit. */
function wordsOf(clips: readonly TimelineClip[]): TimedWord[] | null {
  if (!clips.some(({ captionData }) => captionData?.words?.length)) return null
  return clips.flatMap((clip) => {
    const words = litWords({ text: textOf(clip), ...clip.captionData }, clip.duration)
    const later = clip.start - clips[0]!.start
    return words.map((word) => ({ ...word, start: word.start + later, end: word.end + later }))
  })
}

/** Times of single words, from the start of the first text; null where one of them is there as a whole. */
function joinedTimes(
  clips: readonly TimelineClip[],
  timesOf: (props: WordProps) => readonly number[] | null | undefined,
): number[] | null {
  const times = clips.map(({ start, props }) =>
    (timesOf((props ?? {}) as WordProps) ?? []).map((time) => time + start - clips[0]!.start),
  )
  return times.every((list) => list.length > 0) ? times.flat() : null
}

/** Looks of single words, each for the same words. */
const joinedStyles = (clips: readonly TimelineClip[]) =>
  clips.flatMap(({ props }, index) => {
    const { wordStyles } = (props ?? {}) as WordProps
    const before = sum(clips.slice(0, index).map((clip) => countWords(textOf(clip))))
    return (wordStyles ?? []).map((look) => ({
      ...look,
      from: before + look.from,
      to: before + (look.to ?? look.from),
    }))
  })

/** Titles or captions as one that says everything; pieces of a single one say it once again. */
export function joinTexts(clips: readonly TimelineClip[]): TimelineClip {
  const first = clips[0]!
  const goesOn = (clip: TimelineClip, before: TimelineClip) =>
    textOf(clip) === textOf(before, before.duration)
  const said = clips.filter((clip, index) => index === 0 || !goesOn(clip, clips[index - 1]!))
  const end = Math.max(...clips.map(clipEnd))
  if (said.length === 1) return withEnd(clips.reduce(joinClips), end - first.start)

  const text = said.map((clip) => textOf(clip)).join('\n')
  const lasting = withEnd(first, end - first.start)
  if (!first.captionData) {
    const written = withText(lasting, text)
    const wordTimes = joinedTimes(said, (props) => props.wordTimes)
    const times = joinedTimes(said, ({ wordActive }) => wordActive?.times)
    const wordStyles = joinedStyles(said)
    const props = {
      ...written.props,
      ...(wordStyles.length > 0 && { wordStyles }),
      ...(wordTimes && { wordTimes }),
      ...(times && { wordActive: { ...(first.props as WordProps).wordActive, times } }),
    }
    return { ...written, title: text, props }
  }
  const words = wordsOf(said)
  return {
    ...lasting,
    title: captionTitle(text),
    captionData: { ...first.captionData, text, ...(words && { words }) },
  }
}
