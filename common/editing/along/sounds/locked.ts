import { clipEnd, clipsById, type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { mediumTime, sourceTimeAt } from '@/common/timeline'
import { isEndless } from '../../ops/limits'
import { isHeld } from '../../ops/locks'
import { sourceOf } from '../film/changes'

/** Less than a frame, and more than what rounding does. */
const SAME_PICTURE_S = 0.01

const shownAt = (clip: TimelineClip, time: number) => mediumTime(clip, sourceTimeAt(clip, time - clip.start))

/** Whether a picture shows at each moment what it, or the one it was cut from, showed there. */
function isInPlace(old: TimelineClip, now: TimelineClip): boolean {
  if (sourceOf(old) !== sourceOf(now) || isEndless(old) || isEndless(now)) return true
  const start = Math.max(old.start, now.start)
  const length = Math.min(clipEnd(old), clipEnd(now)) - start
  return (
    length > 0 &&
    [0.1, 0.5, 0.9].every((share) => {
      const time = start + share * length
      return Math.abs(shownAt(old, time) - shownAt(now, time)) < SAME_PICTURE_S
    })
  )
}

/** Whether a clip lies elsewhere and is the same otherwise. */
const isMoved = (old: TimelineClip, now: TimelineClip) =>
  Math.abs(old.start - now.start) > SAME_PICTURE_S &&
  Math.abs(old.duration - now.duration) < SAME_PICTURE_S &&
  Math.abs(sourceRangeOf(old).in - sourceRangeOf(now).in) < SAME_PICTURE_S

/**
 * Whether pictures stay with their locked sounds, which can't follow them, and sounds with their locked pictures. Only
 * beside the main track, whose clips follow no sound, people move one alone to put it right.
 */
export function staysBesideLocked(before: EditorState, after: EditorState): boolean {
  if (!after.linkedPairs.length || before.tracks === after.tracks) return true
  if (before.activeCompositionId !== after.activeCompositionId) return true
  const held = new Map(
    before.tracks.flatMap((track) =>
      track.clips.filter((clip) => isHeld(track, clip)).map(({ id }) => [id, track] as const),
    ),
  )
  const pairs = after.linkedPairs.filter(
    ({ videoClipId, audioClipId }) => held.has(audioClipId) || held.has(videoClipId),
  )
  if (!pairs.length) return true
  const old = clipsById(before.tracks)
  const now = clipsById(after.tracks)
  const staysByPicture = (pictureId: string, soundId: string) => {
    const track = held.get(pictureId)
    const [was, is] = [old.get(soundId), now.get(soundId)]
    return !track || isMainTrack(track) || !was || !is || !isMoved(was, is)
  }
  const staysBySound = (pictureId: string, soundId: string) => {
    const [was, is] = [old.get(pictureId), now.get(pictureId)]
    if (!held.has(soundId) || !is || is === was) return true
    if (was) return isInPlace(was, is)
    const cutFrom = before.linkedPairs.filter(({ audioClipId }) => audioClipId === soundId)
    const pictures = cutFrom.flatMap(({ videoClipId }) => old.get(videoClipId) ?? [])
    return !pictures.length || pictures.some((one) => isInPlace(one, is))
  }
  return pairs.every(
    ({ videoClipId, audioClipId }) =>
      staysByPicture(videoClipId, audioClipId) && staysBySound(videoClipId, audioClipId),
  )
}
