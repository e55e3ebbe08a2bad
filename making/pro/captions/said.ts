import { timedWords } from '@/common/captions'
import { clipsOfPart } from '@/common/plan'
import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { clipWays, sourceRangeOf } from '@/common/speed'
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

type Film = Pick<EditorState, 'tracks' | 'media'>

/** What the voices of a film say, by their media: its captions tell, and of what was cut off, what was written for it. */
export function saidByVoices(film: Film) {
  const words = clipsOfPart(film, 'caption').flatMap(wordsOf)
  const all = clipsOfPart(film, 'voice')
  return Object.fromEntries(
    all.map(({ mediaId }): [string, SpokenWord[]] => {
      const voices = all.filter((voice) => voice.mediaId === mediaId)
      const read = voices.flatMap((voice) => {
        const { toSource } = clipWays(voice)
        return words
          .filter(({ start }) => start >= voice.start && start < clipEnd(voice))
          .map((word) => ({
            ...word,
            start: toSource(word.start - voice.start),
            end: toSource(word.end - voice.start),
          }))
      })
      const isHeard = (time: number) =>
        voices.map(sourceRangeOf).some((range) => time >= range.in && time < range.out)
      const { said = [] } = film.media.find(({ id }) => id === mediaId) ?? {}
      const unread = said.filter(({ start }) => read.length === 0 || !isHeard(start))
      return [mediaId ?? '', [...read, ...unread].toSorted((a, b) => a.start - b.start)]
    }),
  )
}

/** Captions of a run that show what a voice said which the film has lost. */
export function unsaidCaptions(film: Film, now: Film): string[] {
  const heard = new Set(clipsOfPart(now, 'voice').map(({ mediaId }) => mediaId))
  const lost = clipsOfPart(film, 'voice').filter(({ mediaId }) => !heard.has(mediaId))
  return clipsOfPart(film, 'caption')
    .filter(({ runPart }) => runPart !== undefined)
    .filter((clip) => {
      const middle = clip.start + clip.duration / 2
      return lost.some((voice) => voice.start <= middle && clipEnd(voice) > middle)
    })
    .map(({ id }) => id)
}
