import { clipAudioOf } from '@/common/audio'
import { thousandths } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { gapsBetween, isHeld, isVoice } from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  canvasOf,
  clipEnd,
  type EditorState,
  holdsSounds,
  holdsWords,
  inTimeOrder,
  isDrawn,
  leadsFilm,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { fillsPicture } from '../shapes/ground'
import { listed, type Note } from './input'

type Tracks = Pick<EditorState, 'tracks'>

/** Captions end with what they say, and a locked logo stays as long as it was when the film below it is cut. */
function endOf({ tracks }: Tracks, isMeant: (track: TimelineTrack) => boolean): number {
  const hasFilm = tracks.some((track) => leadsFilm(track) && track.clips.length > 0)
  const isLeft = (clip: TimelineClip, track: TimelineTrack) =>
    hasFilm && !leadsFilm(track) && isDrawn(track) && isHeld(track, clip)
  return timelineEnd(
    tracks.filter(isMeant).map((track) => ({
      ...track,
      clips: track.clips.filter((clip) => !isCaption(clip) && !isLeft(clip, track)),
    })),
  )
}

/** Titles stand over black, too. */
const picturesEnd = (film: Tracks) => endOf(film, isDrawn)
const soundsEnd = (film: Tracks) => endOf(film, holdsSounds)

/** How long something is that lasts as long as the film: music may go on behind its last picture. */
export const filmLength = (film: Tracks) => picturesEnd(film) || soundsEnd(film)

/** So long a sound may fade away over black. */
const UNNOTICED_S = 0.5
/** Words get at least this long, even where the film ends before. */
const READ_S = 2

/** How long words, graphics or sounds of no given length can last until the film beneath them is over. */
export function roomInFilm(film: Tracks, { type, start = 0 }: Partial<TimelineClip>): number {
  const isRead = type === 'text' || type === 'graphic'
  if (!isRead && type !== 'audio') return Number.POSITIVE_INFINITY
  const end = isRead ? endOf(film, (track) => isDrawn(track) && !holdsWords(track)) : picturesEnd(film)
  const room = end - start
  return room > UNNOTICED_S ? Math.max(room, isRead ? READ_S : 0) : Number.POSITIVE_INFINITY
}

export const endsWithFilm = (room: number, length: number, field: string) =>
  `it ends with the film after ${thousandths(room)}s; give ${field} if it shall last ${length}s`

/** Told of a sound that fades away long after the last picture, where nobody takes it for the film's end. */
export function lateFadeNotes(film: Tracks, sound: TimelineClip): string[] {
  const end = picturesEnd(film)
  return sound.start < end && clipEnd(sound) > end + UNNOTICED_S
    ? [
        `it fades out at ${thousandths(clipEnd(sound))}s, but the last picture ends at ${thousandths(end)}s — trim_clip it to end there, unless the user wants that`,
      ]
    : []
}

/** How long the film is black at its end while sounds go on. */
function blackTail(film: Tracks): number {
  const end = picturesEnd(film)
  return end > 0 ? Math.max(0, soundsEnd(film) - end) : 0
}

/** Titles, logos, grounds and the like that begin beside the film and go on without it, with how long they do. */
function leftOver(film: EditorState): Map<string, number> {
  const pictures = film.tracks.filter((track) => isDrawn(track) && !track.hidden)
  const beneath = pictures.flatMap((track) =>
    track.clips.filter(
      (clip) => leadsFilm(track) || (clip.type !== 'solid' && fillsPicture(film, clip, canvasOf(film))),
    ),
  )
  const end = Math.max(0, ...beneath.map(clipEnd))
  const over = pictures.flatMap(({ clips }) => clips).filter(({ start }) => start < end - CUT_TOLERANCE_S)
  return new Map(over.map((clip) => [clip.id, clipEnd(clip) - end]))
}

/** Told when changes leave sounds alone at the end of the film. */
const soundsAlone = (before: Tracks, after: Tracks): Note =>
  blackTail(after) > Math.max(blackTail(before), UNNOTICED_S) &&
  `the last picture ends at ${thousandths(picturesEnd(after))}s, sounds go on until ${thousandths(soundsEnd(after))}s over black — trim_clip music to end with the picture; of sounds recorded with the pictures delete_clip those whose picture is gone and move_clip the next one withLater, unless the user wants that`

const blackIn = ({ tracks }: Tracks) =>
  gapsBetween(tracks.filter(isDrawn).flatMap(({ clips }) => clips.filter((clip) => !isCaption(clip))))

/** Told when something is put behind the film, not at its end, or leaves a hole in a scene, where nothing closes up. */
function blackGap(before: Tracks, after: Tracks): Note {
  const isFilm = after.tracks.some((track) => leadsFilm(track) && track.clips.length > 0)
  const [end, known] = [picturesEnd(before), blackIn(before)]
  const gap = blackIn(after).find(
    (one) =>
      (isFilm ? one.start > end - CUT_TOLERANCE_S : one.end < end) &&
      !known.some(({ start, end }) => start <= one.start && one.start < end),
  )
  return gap
    ? `the film is black from ${thousandths(gap.start)}s to ${thousandths(gap.end)}s now — move_clip what comes then to ${thousandths(gap.start)}s, unless the user wants that`
    : null
}

/** Told when the film goes on behind the music that ended with it. */
function silentEnd(before: EditorState, after: EditorState): string[] {
  const [was, end] = [picturesEnd(before), picturesEnd(after)]
  const led = new Set(after.linkedPairs.map(({ audioClipId }) => audioClipId))
  const isLeft = (clip: TimelineClip) =>
    !led.has(clip.id) && Math.abs(clipEnd(clip) - was) <= UNNOTICED_S && end > clipEnd(clip) + UNNOTICED_S
  const left = after.tracks
    .filter(holdsSounds)
    .flatMap((track) => track.clips.filter((clip) => isLeft(clip) && !isVoice(clip, track)))
  return left.map(
    ({ id }) =>
      `${id} ended with the film, which now lasts until ${thousandths(end)}s — if it is music, trim_clip it to end there, unless the user wants that`,
  )
}

/** Told when the film becomes shorter than what lies over or below it. */
function lastingLonger(before: EditorState, after: EditorState): Note {
  const known = leftOver(before)
  const left = [...leftOver(after)].filter(
    ([id, rest]) => known.has(id) && rest > Math.max(known.get(id)!, UNNOTICED_S),
  )
  if (left.length === 0) return null
  const longest = Math.max(...left.map(([, rest]) => rest))
  return `${listed(left.map(([id]) => id))} now last up to ${thousandths(longest)}s longer than the film itself — trim_clip them to end with it, unless the user wants that`
}

const fadesOut = (clip: TimelineClip) => Boolean(clip.transitionOut || clipAudioOf(clip).fadeOut)

/** Told when the film or its music faded out, and another clip or piece ends it now. */
function hardEnd(before: Tracks, after: Tracks): string[] {
  const ends = new Map(before.tracks.map(({ id, clips }) => [id, inTimeOrder(clips).at(-1)]))
  return after.tracks
    .filter((track) => leadsFilm(track) || holdsSounds(track))
    .flatMap((track) => {
      const [was, now] = [ends.get(track.id), inTimeOrder(track.clips).at(-1)]
      if (!was || !now || was.id === now.id || !fadesOut(was) || fadesOut(now)) return []
      const isLeft = track.clips.some(({ id }) => id === was.id)
      // Another song may begin behind one that fades out.
      if (isLeft && holdsSounds(track)) return []
      const help = holdsSounds(track) ? 'update_clip_prop fadeOut' : 'set_transition with direction out'
      return [
        `${was.id} faded out at the end, where ${now.id} now breaks off — let ${now.id} fade by ${help}${isLeft ? `, and ${was.id} no longer` : ''}, unless the user wants that`,
      ]
    })
}

/** Told when changes leave the end of the film black, silent or abrupt, or something alone there. */
export const endWarnings = (before: EditorState, after: EditorState): Note[] =>
  [soundsAlone, blackGap, silentEnd, lastingLonger, hardEnd].flatMap((found) => found(before, after))
