import { clipCarriesAudio } from '@/common/audio'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  mediumOf,
  SEAM_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { clipsWithin, nestedComposition } from '@/common/timeline'
import { hasSameRange } from '../along/film/changes'
import { withEnd, withStart } from './edges'
import { findTrack, mapKeeping, mapTracks, withClips } from './find'
import { headroom } from './limits'
import { isHeld } from './locks'

const inRow = (clips: readonly TimelineClip[] = []) => {
  const row = inTimeOrder(clips as TimelineClip[])
  const places = new Map(row.map(({ id }, i) => [id, i]))
  return (id: string | undefined, by = 0) => row[(places.get(id!) ?? Number.NaN) + by]
}

type Side = 'start' | 'end'

/** How far another one lies away on that side. */
const toNext = (clip: TimelineClip, other: TimelineClip, side: Side) =>
  side === 'end' ? other.start - clipEnd(clip) : clip.start - clipEnd(other)

/** How much of its picture a voice lacks on that side; less than nothing where it goes on. */
const missingOn = (side: Side, voice: TimelineClip, picture: TimelineClip) =>
  side === 'end' ? clipEnd(picture) - clipEnd(voice) : voice.start - picture.start

/** Whether one sees the same picture beside a cut as before, or a piece of it. */
function isSameBeside(one: TimelineClip | undefined, other: TimelineClip | undefined, side: Side) {
  if (!one?.mediaId || one.id === other?.id || one.mediaId !== other?.mediaId) return one?.id === other?.id
  const edge = side === 'end' ? 'in' : 'out'
  return isSameTime(sourceRangeOf(one)[edge], sourceRangeOf(other)[edge])
}

/**
 * Voices that changed beside a cut have no common one any more once another picture follows there: each is heard as long as
 * its own is seen, and longer only while nobody speaks.
 */
export function partedVoices(before: EditorState, after: EditorState): EditorState {
  const film = after.tracks.find(isMainTrack)?.clips
  const isNested = after.compositions.length > before.compositions.length
  if (!film || isNested || before.tracks.some(({ clips }) => clips === film)) return after
  const [shownThen, shown] = [inRow(before.tracks.find(isMainTrack)?.clips), inRow(film)]
  const leaders = new Map(after.linkedPairs.map((pair) => [pair.audioClipId, pair.videoClipId]))
  const leading = new Set(leaders.values())
  const led = film.filter(({ id, mediaId }) => mediaId && leading.has(id))
  const recordings = new Set(led.map(({ mediaId }) => mediaId))
  const isNestedTalk = (clip: TimelineClip | undefined, own = recordings) => {
    const scene = clip && nestedComposition(clip, after.compositions)
    return clipsWithin(scene?.tracks ?? [], after.compositions).some(({ mediaId }) => own.has(mediaId))
  }
  /** Whether the talk goes on there, also where another camera shows it. */
  const isTalk = (clip: TimelineClip | undefined, voice: TimelineClip) =>
    recordings.has(clip?.mediaId) || isNestedTalk(clip, new Set([...recordings, voice.mediaId]))
  const speaks = (clip: TimelineClip | undefined) =>
    isNestedTalk(clip) ||
    (clip !== undefined &&
      !leading.has(clip.id) &&
      recordings.has(clip.mediaId) &&
      clipCarriesAudio(clip, mediumOf(clip, after.media)))
  const partedOn = (track: TimelineTrack) => {
    const then = findTrack(before, track.id)?.clips
    const [heardThen, heard] = [inRow(then), inRow(track.clips)]
    return (clip: TimelineClip) => {
      const picture = shown(leaders.get(clip.id))
      // A copy was heard as what it was made of.
      const was =
        heardThen(clip.id) ?? then?.find((old) => old.mediaId === clip.mediaId && hasSameRange(old, clip))
      if (!picture || !was || isHeld(track, clip)) return clip
      const leader = leaders.get(was.id)
      return (['end', 'start'] as const).reduce((sound, side) => {
        const by = side === 'end' ? 1 : -1
        const [beside, besideThen] = [shown(picture.id, by), shownThen(leader, by)]
        const isSame = isSameBeside(beside, besideThen, side)
        const isBesideScene = isSame && isNestedTalk(beside)
        const isApart = (one: TimelineClip, next?: TimelineClip) =>
          next && !isSameTime(toNext(one, next, side), 0)
        const hasClosed =
          side === 'end' && isApart(shownThen(leader)!, besideThen) && !isApart(picture, beside)
        // Over what is said there it reaches no further than before.
        const known = isBesideScene && !hasClosed ? Math.min(0, missingOn(side, was, shownThen(leader)!)) : 0
        const missing = missingOn(side, clip, picture) - known
        const endsPause = hasClosed && missing < 0 && isTalk(beside, clip)
        if (isSameTime(missing, 0) || (isSame && !endsPause && (!isBesideScene || missing > 0))) return sound
        const [met, next] = [heardThen(was.id, by), heard(clip.id, by)]
        const isParted = met && isSameTime(toNext(was, met, side), 0)
        // Who spoke over somebody before was laid so; who spoke in a pause of all cameras goes with the pause.
        const goesOn = hasClosed ? beside && !endsPause : !speaks(beside) || speaks(besideThen)
        if (missing < 0 ? !isSame && goesOn : !isParted) return sound
        const free = next ? Math.max(0, toNext(clip, next, side)) : missing
        const more = Math.min(missing, free, headroom(after, clip)[side])
        if (isSameTime(more, 0)) return sound
        // A piece of a voice may lie wholly beside its picture.
        if (sound.duration + more < SEAM_S) return withEnd(sound, 0)
        return side === 'end' ? withEnd(sound, sound.duration + more) : withStart(sound, sound.start - more)
      }, clip)
    }
  }
  const parted = (track: TimelineTrack) => withClips(track, mapKeeping(track.clips, partedOn(track)))
  return mapTracks(after, (track) => {
    const once = track.clips.some(({ id }) => leaders.has(id)) ? parted(track) : track
    // One that is heard less makes room for the one beside it.
    return once === track ? track : parted(once)
  })
}
