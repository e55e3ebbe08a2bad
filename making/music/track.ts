import { trackGain } from '@/common/audio'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  emptyTrack,
  holdsSounds,
  isOpenTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

const NEW_ID = 't7'

const isNamed = ({ name }: TimelineTrack, wanted: string) =>
  name.trim().toLowerCase() === wanted.trim().toLowerCase()

/** What an earlier wave of the same run has laid there, and nobody changed since. */
export type IsReplaced = (clip: TimelineClip, track: TimelineTrack) => boolean

/**
 * The track for the bed: the named one where it is free, else one of its own, so that it doesn't land behind all other
 * clips.
 */
export function musicTrack(
  { tracks, trackControls }: Pick<EditorState, 'tracks'> & Partial<Pick<EditorState, 'trackControls'>>,
  wanted: string | undefined,
  clips: readonly TimelineClip[],
  now: number,
  isReplaced: IsReplaced = () => false,
): { trackId: string; actions: EditorAction[] } {
  const name = wanted?.trim() || 'Music'
  const named = tracks.filter(
    (track) => holdsSounds(track) && !track.isMainAudioTrack && !track.locked && isNamed(track, name),
  )
  const old = named.flatMap((track) => track.clips.filter((clip) => isReplaced(clip, track)))
  const gone = new Set(old.map(({ id }) => id))
  const removing = old.map(({ id }) => actionWith('DELETE_CLIP', { clipId: id, forceRipple: false }))
  // A track that was turned down for the music of another film is that film's.
  const isOfOther = ({ id, clips }: TimelineTrack) =>
    trackGain(trackControls, id) !== 1 && clips.some((clip) => !gone.has(clip.id))
  const hasRoom = (track: TimelineTrack) =>
    !isOfOther(track) &&
    track.clips.every(
      (there) =>
        gone.has(there.id) ||
        clips.every((clip) => clip.start >= clipEnd(there) || clipEnd(clip) <= there.start),
    )
  // Whoever has muted the bed of before wants the new one muted too.
  const isHeard = (track: TimelineTrack) => isOpenTrack(track) || track.clips.some(({ id }) => gone.has(id))
  const free = named.find((track) => isHeard(track) && hasRoom(track))
  if (free) return { trackId: free.id, actions: removing }
  const id = tracks.some((track) => track.id === NEW_ID) ? `audio_music_${now}` : NEW_ID
  const track = emptyTrack({ id, name, type: 'audio' })
  return { trackId: id, actions: [...removing, actionWith('ADD_TRACK', { track, position: tracks.length })] }
}
