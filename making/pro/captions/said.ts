import { timedWords } from '@/common/captions'
import { clipsOfPart } from '@/common/plan'
import { clipEnd, clipsById, type EditorState, isSameTime, type TimelineClip } from '@/common/project'
import { clipWays, sourceRangeOf } from '@/common/speed'
import { textOf, type WordProps, wordsIn } from '@/common/text'
import type { SpokenWord } from './request'
import { areTranslated } from './track'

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

/**
 * What the voices of a film and of its next cut say, by their media: its captions tell, and of what was cut off, what was
 * written for it.
 */
export function saidByVoices(film: Film, now: Film) {
  const spoken = film.media.flatMap(({ said = [] }) => said)
  const tracks = film.tracks.filter((track) => !areTranslated(track, spoken))
  const words = clipsOfPart({ ...film, tracks }, 'caption').flatMap(wordsOf)
  const all = clipsOfPart(film, 'voice')
  return Object.fromEntries(
    [...all, ...clipsOfPart(now, 'voice')].map(({ mediaId }): [string, SpokenWord[]] => {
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

/** Which second of their files the voices of a film say at a time. */
const saidAt = (film: Film, time: number) =>
  clipsOfPart(film, 'voice')
    .filter((voice) => voice.start <= time && clipEnd(voice) > time)
    .map((voice) => ({ mediaId: voice.mediaId, second: clipWays(voice).toSource(time - voice.start) }))

/** Captions of a run that show what is no longer said there. */
export function unsaidCaptions(film: Film, now: Film): string[] {
  const places = clipsById(now.tracks)
  const middleOf = ({ start, duration }: TimelineClip) => start + duration / 2
  return clipsOfPart(film, 'caption')
    .filter(({ runPart }) => runPart !== undefined)
    .filter((clip) => {
      const there = saidAt(now, middleOf(places.get(clip.id) ?? clip))
      return saidAt(film, middleOf(clip)).some(
        ({ mediaId, second }) =>
          !there.some((one) => one.mediaId === mediaId && isSameTime(one.second, second)),
      )
    })
    .map(({ id }) => id)
}
