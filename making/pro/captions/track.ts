import { newCaptionTrack } from '@/common/captions'
import { actionWith, type EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'

const isCaptionTrack = ({ type, name }: TimelineTrack) => type === 'text' && /untertitel/i.test(name)

/** Whether somebody has hidden all captions: they don't want to see new ones. */
export const areHidden = ({ tracks }: Pick<EditorState, 'tracks'>): boolean =>
  tracks.some(isCaptionTrack) && tracks.filter(isCaptionTrack).every(({ hidden }) => hidden)

/** Captions that are seen and stay, and those that new ones replace: what the same run has made before. */
export function captionsOf({ tracks }: Pick<EditorState, 'tracks'>, runId: string) {
  const isOld = (track: TimelineTrack, clip: TimelineClip) =>
    !track.locked && !clip.locked && clip.runId === runId
  const there = tracks
    .filter((track) => isCaptionTrack(track) && !track.hidden)
    .flatMap((track) => track.clips.map((clip) => ({ clip, isOld: isOld(track, clip) })))
  return {
    old: there.filter((one) => one.isOld).map(({ clip }) => clip),
    kept: there.filter((one) => !one.isOld).map(({ clip }) => clip),
  }
}

/** Edits that lay captions on the film's track for them, in place of the old ones. */
export function layCaptions(
  { tracks }: Pick<EditorState, 'tracks'>,
  clips: readonly TimelineClip[],
  old: readonly TimelineClip[],
): EditorAction[] {
  const present = tracks.find((track) => isCaptionTrack(track) && !track.locked && !track.hidden)
  const track = present ?? newCaptionTrack(tracks)
  const clipIds = old.map(({ id }) => id)
  return [
    ...(clipIds.length > 0 ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: false })] : []),
    ...(present || clips.length === 0 ? [] : [actionWith('ADD_TRACK', { track, position: 0 })]),
    ...clips.map((clip) => actionWith('ADD_CLIP_TO_TRACK', { trackId: track.id, clip })),
  ]
}
