/*
 * Gives a caption the look of another one while its own words and times stay. captionLike handles
 * two kinds of model: one with a captionData record, whose style is copied there, and one whose
 * look lies in its props. captionNear finds a caption close to a given time, which can serve as
 * such a model.
 */
import { pick, without } from '@/common/basics'
import { type ClipProps, clipEnd, inTimeOrder, type TimelineClip } from '@/common/project'
import { textOf } from '../text/words'
import { timedWords } from './timed'
import { captionLanguage, isCaption } from './track'

/** What belongs to the words of a caption; all other properties are its look. */
const OF_WORDS = ['text', 'heardText', 'language', 'wordStyles'] as const

const wordTimesOf = ({ props }: TimelineClip) => props?.wordTimes as number[] | undefined

/** A caption in the look of another one. */
export function captionLike(clip: TimelineClip, model: TimelineClip): TimelineClip {
  const { type, id, title, start, duration, groupId, runId, props } = clip
  const text = textOf(clip)
  const caption: TimelineClip = { type, id, title, start, duration, isCaption: true, groupId, runId }
  const said = timedWords(text, duration)
  // A word keeps its own time where the clip knows one; the others take the time from timedWords.
  const times = said.map(({ start }, i) => wordTimesOf(clip)?.[i] ?? start)
  const language = captionLanguage(clip) ?? captionLanguage(model)
  if (model.captionData) {
    const { words, style } = model.captionData
    // A word lasts until the next one starts, and the last until the clip ends.
    const known = said.map((word, i) => ({ ...word, start: times[i]!, end: times[i + 1] ?? duration }))
    return {
      ...caption,
      captionData: {
        ...(words?.length && { words: known }),
        ...clip.captionData,
        text,
        ...(style && { style: { ...style, ...clip.captionData?.style } }),
        ...(language && { language }),
      },
      props: { opacity: 100, ...(props?.heardText !== undefined && { heardText: props.heardText }) },
    }
  }
  // Words of the model must go first, or its text and language would show through.
  const look: ClipProps = without(model.props, OF_WORDS)
  const lit = look.wordActive as { times?: number[] } | null | undefined
  return {
    ...caption,
    animation: model.animation,
    props: {
      ...look,
      ...pick(props ?? {}, OF_WORDS),
      text,
      ...(language && { language }),
      ...(lit && { wordActive: { ...lit, times } }),
      ...(wordTimesOf(model) && { wordTimes: times }),
    },
  }
}

/** The caption of a track that is shown nearest to a time. */
export function captionNear(clips: readonly TimelineClip[], time: number): TimelineClip | undefined {
  // Is 0 while the caption is on screen, otherwise the distance to its nearer end.
  const away = (clip: TimelineClip) => Math.max(clip.start - time, time - clipEnd(clip), 0)
  // On equal distance the one met first in time order stays.
  return inTimeOrder(clips.filter(isCaption)).reduce<TimelineClip | undefined>(
    (near, clip) => (near && away(near) <= away(clip) ? near : clip),
    undefined,
  )
}
