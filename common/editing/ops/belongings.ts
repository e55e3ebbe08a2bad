import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { shifted, withPicture, withWords } from './besideLeader'
import { allClips } from './find'
import { isSameTime, leaderOf, mostShared } from './leaders'
import { commonShift, picturesIn, picturesUnder } from './pictures'
import { isPiece, isVoice, waiting } from './voices'

/** What goes with its picture is null when that is gone. */
type Places = ReadonlyMap<string, TimelineClip | null>

/**
 * What belongs to pictures that an edit has moved, cut or made faster, as it lies beside them now: captions, voices, and
 * what else lies over one picture alone; that stays as it was when the picture is gone. What the edit itself has moved
 * is right already.
 */
export function belongings(before: EditorState, after: EditorState): Places {
  const found = new Map<string, TimelineClip | null>()
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return found
  const pictures = picturesIn(before, after)
  const end = Math.max(...pictures.map(({ to }) => to))
  const ends = pictures.flatMap(({ left }) => left.map(({ now }) => clipEnd(now)))
  const behind = ends.length > 0 ? Math.max(...ends) - end : 0
  /** Such as words at the end. */
  const isBehind = (clip: TimelineClip) => clip.start > end - CUT_TOLERANCE_S

  const isBeside = (track: TimelineTrack) => !isMainTrack(track)
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const beside = before.tracks
    .filter(isBeside)
    .flatMap((track) => track.clips.filter(({ id }) => !led.has(id)).map((clip) => ({ clip, track })))
  const voices = new Map(
    beside.filter(({ clip, track }) => isVoice(clip, track)).map(({ clip, track }) => [clip, track]),
  )
  const now = new Map(allClips(after.tracks.filter(isBeside)).map((clip) => [clip.id, clip]))
  const isStill = isSameTime(commonShift(pictures) ?? Number.NaN, 0)
  if (isStill && [...voices.keys()].every((voice) => now.get(voice.id) === voice)) return found

  const place = (old: TimelineClip, placed: (clip: TimelineClip) => TimelineClip | null) => {
    const clip = now.get(old.id)
    const isAt = (one: TimelineClip) =>
      isSameTime(one.start, old.start) && isSameTime(one.duration, old.duration)
    if (!clip || !isAt(clip)) return
    const next = placed(clip)
    if (!next || next === clip || !isAt(next)) found.set(clip.id, next)
  }
  for (const { clip, track } of beside) {
    if (isCaption(clip)) continue
    const { under, own } = picturesUnder(clip, pictures)
    const isMusic = clip.type === 'audio' && !voices.has(clip) && (!own || isPiece(clip, track))
    const isOfFilm = clip.start < CUT_TOLERANCE_S && (!own || clipEnd(clip) > end - CUT_TOLERANCE_S)
    if (clip.props?.isDuckable || isMusic || isOfFilm) continue
    const by = isBehind(clip) ? behind : commonShift(under)
    if (by !== null) place(clip, (one) => shifted(one, by))
    else if (own && own.left.length > 0) place(clip, (one) => withPicture(one, own))
    else if (own) place(clip, (one) => (voices.has(clip) ? null : one))
  }
  for (const track of new Set(voices.values())) {
    const present = ({ id }: TimelineClip) => (found.has(id) ? found : now).get(id) ?? []
    const speaking = track.clips.filter((clip) => voices.has(clip)).flatMap(present)
    for (const voice of waiting(speaking)) found.set(voice.id, voice)
  }
  const sounds = beside
    .map(({ clip }) => clip)
    .filter(({ type, props }) => type === 'audio' && !props?.isDuckable)
  for (const { clip } of beside) {
    if (!isCaption(clip)) continue
    const picture = mostShared(clip, pictures)
    const isSaying = (sound: TimelineClip) =>
      (voices.has(sound) || picture?.isHeard === false) &&
      clip.start > sound.start - CUT_TOLERANCE_S &&
      clip.start < clipEnd(sound)
    const sound = sounds.find(isSaying)
    // Whoever deletes a voice alone may want to speak it anew.
    const isGone = sound && found.get(sound.id) === null
    const moved = sound && (found.get(sound.id) ?? (voices.has(sound) && now.get(sound.id)))
    const speaker = sound ? leaderOf(sound, isGone ? [] : [moved || sound]) : picture
    if (speaker) place(clip, (one) => (speaker.left.length > 0 ? withWords(one, speaker) : null))
    else if (isBehind(clip)) place(clip, (one) => shifted(one, behind))
  }
  return found
}
