import { timedWords } from '@/common/captions'
import { partOf } from '@/common/plan'
import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { clipWays } from '@/common/speed'
import { textOf, type WordProps, wordsIn } from '@/common/text'
import type { SpokenWord } from './request'

/** The words of a caption with their times in the film. */
function wordsOf(clip: TimelineClip): SpokenWord[] {
  const { start, duration, props } = clip
  const { wordTimes, wordActive } = (props ?? {}) as WordProps
  const text = textOf(clip)
  const known = wordTimes?.some((time) => time > 0) ? wordTimes : wordActive?.times
  const words = wordsIn(text)
  const timed =
    known?.length === words.length
      ? words.map((word, at) => ({ text: word, start: known[at]!, end: known[at + 1] ?? duration }))
      : timedWords(text, duration)
  return timed.map((word) => ({ ...word, start: start + word.start, end: start + word.end }))
}

/** What the voices of a film say, by their media: its captions tell, and nobody has to listen to them again. */
export function saidByVoices({ tracks, media }: Pick<EditorState, 'tracks' | 'media'>) {
  const parts = tracks.flatMap((track) =>
    track.clips.map((clip) => {
      const medium = media.find(({ id }) => id === clip.mediaId)
      return { clip, part: partOf(clip, track, medium) }
    }),
  )
  const of = (wanted: string) => parts.flatMap(({ clip, part }) => (part === wanted ? clip : []))
  const words = of('caption').flatMap(wordsOf)
  return Object.fromEntries(
    of('voice').map((voice): [string, SpokenWord[]] => {
      const { toSource } = clipWays(voice)
      const said = words
        .filter(({ start }) => start >= voice.start && start < clipEnd(voice))
        .map((word) => ({
          ...word,
          start: toSource(word.start - voice.start),
          end: toSource(word.end - voice.start),
        }))
      return [voice.mediaId ?? '', said]
    }),
  )
}
