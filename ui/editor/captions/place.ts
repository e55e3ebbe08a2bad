import { generateId } from '@/common/basics'
import {
  captionLike,
  captionsOn,
  captionTitle,
  isAtTop,
  newCaptionTrack,
  oneAtATime,
  type ReadCaption,
} from '@/common/captions'
import { actionWith, type EditorAction, endOfPictures } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { textOf } from '@/common/text'

const HOUR_S = 3600

/** Subtitlers count as reels of film do, whose first picture is at 01:00:00: without these hours where some would lie behind the film. */
function fromFilmStart(film: Pick<EditorState, 'tracks'>, captions: readonly ReadCaption[]): ReadCaption[] {
  const end = endOfPictures(film)
  const starts = captions.map(({ start }) => start)
  const isBehind = end > 0 && starts.some((start) => start >= end)
  const early = isBehind ? Math.floor(Math.min(...starts) / HOUR_S) * HOUR_S : 0
  return captions.map((caption) => ({ ...caption, start: caption.start - early, end: caption.end - early }))
}

/** The tracks with the captions of a file before somebody corrected a few words or times in it. */
function uncorrected(tracks: readonly TimelineTrack[], captions: readonly ReadCaption[]) {
  const isMostlyIn = (texts: readonly string[], others: readonly string[]) => {
    const known = new Set(others)
    return texts.filter((text) => known.has(text)).length > texts.length / 2
  }
  const textsOn = (track: TimelineTrack) => captionsOn(track).map((one) => textOf(one))
  const given = captions.map(({ text }) => text)
  const old = tracks.filter((track) => isMostlyIn(textsOn(track), given))
  return isMostlyIn(given, old.flatMap(textsOn)) ? old : []
}

/**
 * Lays captions on a track of their own, in front of everything else, each at its time; none that are there. Beside others
 * they stand at the top, if nothing does; those of a corrected file take the place and the look of the old ones, which are
 * hidden.
 */
export function captionClipActions(
  film: Pick<EditorState, 'tracks'>,
  captions: readonly ReadCaption[],
  language?: string,
): EditorAction[] {
  const seen = film.tracks.filter(({ hidden }) => !hidden)
  const old = uncorrected(seen, captions)
  const present = old.flatMap(captionsOn)
  const [model] = present
  const given = oneAtATime(fromFilmStart(film, captions))
  const isBeside = (one: TimelineClip) =>
    given.some(({ start, end }) => start < clipEnd(one) && end > one.start)
  const others = model ? [] : seen.flatMap(captionsOn).filter(isBeside)
  // Those of files stand below each other, those of the program where they were put.
  const place = others[0] && (others.some((one) => isAtTop(one) && !one.captionData) ? 'center' : 'top')
  const clips = given.map(
    ({ start, end, text, words, position = place }, index): TimelineClip => ({
      id: generateId(`caption_${index}`),
      type: 'text',
      title: captionTitle(text),
      start,
      duration: end - start,
      captionData: {
        text,
        ...(words && { words }),
        ...(position && { style: { position } }),
        ...(language && { language }),
      },
      props: { opacity: 100 },
    }),
  )
  const isSame = (one: TimelineClip) => (other: TimelineClip) =>
    isSameTime(one.start, other.start) &&
    isSameTime(clipEnd(one), clipEnd(other)) &&
    textOf(one) === textOf(other)
  const isThere = (one: TimelineClip) => seen.some((track) => track.clips.some(isSame(one)))
  if (present.length <= clips.length && clips.every(isThere)) return []
  const laid = model ? clips.map((clip) => captionLike(clip, model)) : clips
  return [
    ...old.map(({ id: trackId }) => actionWith('UPDATE_TRACK', { trackId, updates: { hidden: true } })),
    actionWith('ADD_TRACK', { track: { ...newCaptionTrack(film.tracks), clips: laid }, position: 0 }),
  ]
}
