import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  clipsById,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isSpoken,
  leadsFilm,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { keepsChangeovers } from '../ops/changeovers'
import { freeClipId } from '../ops/find'
import { isNamedMusic, isVoice } from '../ops/voices'
import { restOfWords, shifted, withWords } from './film/fitted'
import { leaderOf, sharing } from './film/leaders'
import { heardIn } from './film/pictures'
import { filmPieces, type Piece, saidIn, withBlack } from './film/pieces'
import { isSaidBy, speakersAmong } from './film/speakers'
import { spokenFilm } from './film/spoken'
import { isAtSameTime, type Places, put } from './rule'

/** Where the second half of a caption stands that something has come between. */
export const restOf = ({ id }: TimelineClip) => `${id}/rest`

/** Seconds by which captions may begin before their speaker, and end behind. */
const BESIDE_S = 0.4

/** Whether a sound speaks the captions that lie over it; a noise lies below what others say. */
export const speaksWords = (sound: TimelineClip, track: TimelineTrack, words: readonly TimelineClip[]) =>
  isSpoken(sound) ||
  (words.length > 0 &&
    isVoice(sound, track) &&
    words.every((word) => word.start > sound.start - BESIDE_S && clipEnd(word) < clipEnd(sound) + BESIDE_S))

/**
 * Finds who says a caption beside the film: a voice, or a sound from which captions were written. Where the pictures are
 * heard, too, none of these reaches over its edges.
 */
function speakersBeside(
  { tracks, linkedPairs, ...state }: EditorState,
  reachesOver: (sound: TimelineClip) => boolean,
) {
  const isHeard = heardIn({ ...state, tracks, linkedPairs })
  const film = tracks.find(isMainTrack)?.clips ?? []
  const isSilent = ({ start, duration }: TimelineClip) => {
    const middle = start + duration / 2
    const picture = film.find((one) => one.start <= middle && middle < clipEnd(one))
    return picture !== undefined && !isHeard(picture)
  }
  // Those of a file say nothing about the sound that they lie over.
  const written = tracks.flatMap(({ clips }) => clips.filter((clip) => isCaption(clip) && !clip.captionData))
  const writtenOver = sharing(written.map((clip) => ({ clip, from: clip.start, to: clipEnd(clip) })))
  const led = new Set(linkedPairs.map(({ audioClipId }) => audioClipId))
  const voices = new Set<TimelineClip>()
  const others: TimelineClip[] = []
  for (const track of tracks)
    for (const clip of isMainTrack(track) ? [] : track.clips) {
      if (clip.type !== 'audio' || led.has(clip.id)) continue
      const said = writtenOver(clip).map((one) => one.clip)
      if (speaksWords(clip, track, said)) voices.add(clip)
      else if (!isNamedMusic(clip, track) && said.some(isSilent)) others.push(clip)
    }
  const speakerOf = speakersAmong([...voices, ...others])
  return (caption: TimelineClip) => {
    const sound = speakerOf(caption, (one) =>
      voices.has(one) ? isSaidBy(caption, one) : reachesOver(one) && isSilent(caption),
    )
    return sound && { sound, isVoice: voices.has(sound) }
  }
}

/** Finds what an edit has made of the speech below a caption, where that changes elsewhere than its pictures. */
function speechBelow(before: EditorState, after: EditorState) {
  const clipsOf = ({ tracks }: EditorState) => tracks.find(leadsFilm)?.clips ?? []
  const isAsSeen = (state: EditorState, film: EditorState) => {
    const heard = clipsOf(film)
    return clipsOf(state).every((clip, i) => heard[i] && isAtSameTime(clip, heard[i]))
  }
  const spoken = spokenFilm(before)
  if (isAsSeen(before, spoken) && isAsSeen(after, spokenFilm(after))) return undefined
  // Where two are heard at once, nothing but the picture tells whose words are written.
  const row = inTimeOrder(clipsOf(spoken))
  if (row.some((clip, i) => i > 0 && clipEnd(row[i - 1]!) > clip.start + CUT_TOLERANCE_S)) return undefined
  return sharing(withBlack(filmPieces(spoken, spokenFilm(keepsChangeovers(before, after)))))
}

/** Adds captions as they are shown while their words are said, in the film or by a voice that has its place beside it. */
export function captionsAlong(
  before: EditorState,
  after: EditorState,
  captions: TimelineClip[],
  seenBelow: (clip: TimelineClip) => readonly Piece[],
  places: Map<string, TimelineClip | null>,
): Places {
  if (captions.length === 0) return places
  const touchedBy = speechBelow(before, after) ?? seenBelow
  const now = clipsById(after.tracks)
  const speakerOf = speakersBeside(before, (sound) => touchedBy(sound).length > 1)
  for (const caption of inTimeOrder(captions)) {
    const speaker = speakerOf(caption)
    const touched = touchedBy(caption)
    const [first, ...others] = touched.map(saidIn)
    if (speaker) {
      const { sound } = speaker
      // Whoever deletes a voice alone may want to speak it anew.
      const is = places.has(sound.id) ? places.get(sound.id) : (now.get(sound.id) ?? sound)
      put(places, caption, is ? withWords(caption, leaderOf(sound, [is])) : null)
      // The sound may as well be music.
      if (!speaker.isVoice && is === sound && touched.some(({ by }) => by !== 0))
        places.set(caption.id, caption)
    } else if (first?.by !== undefined && others.length === 0)
      put(places, caption, shifted(caption, first.by))
    else if (first) {
      const left = [first, ...others].flatMap((one) => one.left)
      const said = { from: first.from, to: touched.at(-1)!.to, left }
      const place = left.length > 0 ? withWords(caption, said) : null
      put(places, caption, place)
      const rest = place && restOfWords(caption, place, said)
      if (rest) places.set(restOf(caption), { ...rest, id: freeClipId(after, `${caption.id}_b`) })
    }
  }
  return places
}
