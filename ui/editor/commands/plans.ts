import { actionWith, camerasAt, type EditorAction, targetsOf } from '@/common/editing'
import {
  clipAt,
  type EditorState,
  type FoundClip,
  findClip,
  isMainTrack,
  type Keyframe,
  playsOn,
  selectedClipIdsOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { withSourceRange } from '@/common/speed'
import { pictureAt } from '@/common/timeline'
import type { CommandArgs, CommandContext, CommandDefinition } from './context'
import { commandTime, findTargetClipAt, frameRate, frameTime, projectDuration } from './targeting'

const SAME_KEYFRAME = 0.001

/** Those of all properties; afterwards Delete means clips again. */
export function removeKeyframesAt(
  { id: clipId, keyframes = {} }: TimelineClip,
  time: number,
): EditorAction[] {
  const isThere = (one: Keyframe) => Math.abs(one.time - time) < SAME_KEYFRAME
  const gone = Object.keys(keyframes).filter((property) => keyframes[property]!.some(isThere))
  const removals = gone.map((property) => actionWith('REMOVE_KEYFRAME', { clipId, property, time }))
  return gone.length > 0 ? [...removals, { type: 'SELECT_KEYFRAME', payload: null }] : []
}

/** A selected keyframe goes first, while it is there; then a gap, then clips. */
export function planDeleteSelection(state: EditorState, forceRipple: boolean): EditorAction[] {
  const keyframe = state.selectedKeyframe
  const clip = findClip(state.tracks, keyframe?.clipId)?.clip
  const removals = clip ? removeKeyframesAt(clip, keyframe!.time) : []
  if (removals.length > 0) return removals
  if (state.selectedGap)
    return [
      { type: 'CLOSE_GAP', payload: state.selectedGap },
      { type: 'SELECT_GAP', payload: null },
    ]
  return planDeleteClips(state, forceRipple)
}

export function planDeleteClips(state: EditorState, forceRipple: boolean): EditorAction[] {
  const clipIds = selectedClipIdsOf(state)
  return clipIds.length ? [{ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds, forceRipple } }] : []
}

export function planNudgeClips(state: EditorState, frames: number): EditorAction[] {
  const clipIds = selectedClipIdsOf(state)
  return clipIds.length ? [{ type: 'NUDGE_CLIPS', payload: { clipIds, by: frames / frameRate(state) } }] : []
}

/** Opens the medium under the playhead in the source monitor, at the same picture; titles over it have none. */
export function planMatchFrame(state: EditorState, args: CommandArgs) {
  const time = commandTime(state, args)
  // A locked film is looked into as well, and what is hidden only by whoever has chosen it.
  const tracks = state.tracks.map((track) => (isMainTrack(track) ? { ...track, locked: false } : track))
  const isMeant = ({ clip, track }: FoundClip) =>
    Boolean(clip.mediaId) && (!track.hidden || clip.id === state.selectedClipId)
  const clip = findTargetClipAt({ ...state, tracks }, time, true, isMeant)?.clip
  const medium = state.media.find((item) => item.id === clip?.mediaId)
  if (!clip || !medium) return null
  const inClip = Math.min(clip.duration, Math.max(0, time - clip.start))
  const playhead = Math.max(0, pictureAt(withSourceRange(clip), inClip, medium))
  return { type: 'SET_SOURCE_MEDIA' as const, payload: { mediaId: medium.id, playhead } }
}

/** The clip of the second timeline that an insert or overwrite would take, and where to. */
export function pancakeInsertSource(state: EditorState) {
  const { enabled, secondaryCompositionId } = state.pancakeTimeline ?? {}
  const composition = enabled && state.compositions.find(({ id }) => id === secondaryCompositionId)
  if (!composition) return null
  const clipId = state.pancakeSecondarySelectedClipId ?? state.selectedClipId
  const track = composition.tracks.find(({ clips }) => clips.some((clip) => clip.id === clipId))
  const clip = track?.clips.find(({ id }) => id === clipId)
  if (!track || !clip) return null
  // Films go where those of the source monitor go: on a track above they would only cover the film.
  const isFilm = clip.type === 'video' || clip.type === 'image' || clip.type === 'precomp'
  const isMeant = (lane: TimelineTrack) => !lane.locked && !lane.isMainAudioTrack && playsOn(lane, clip)
  const lanes = state.tracks.filter(isMeant)
  const usual = lanes.find(({ id }) => id === state.trackTargets.audio) ?? lanes[0]
  const targetTrackId = isFilm ? targetsOf(state, { type: 'image' }).video : usual?.id
  if (!targetTrackId) return null
  return {
    sourceCompId: composition.id,
    sourceClipId: clip.id,
    sourceTrackId: track.id,
    targetTrackId,
  }
}

export function multicamAngleCommand(angle: 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9): CommandDefinition {
  const cameraAt = ({ tracks }: EditorState, time: number) =>
    camerasAt(tracks, time).filter(({ clips }) => clips.length > 0)[angle - 1]
  return {
    id: `playback.multicam${angle}`,
    keys: String(angle),
    label: `Multicam-Winkel ${angle}`,
    category: 'Wiedergabe',
    enabled: (state) => state.multicamRecording?.active,
    plan(state, args) {
      const splitTime = frameTime(state, args)
      const camera = cameraAt(state, splitTime)
      const clip = camera && clipAt(camera, splitTime)
      if (!clip) return null
      return actionWith('RECORD_MULTICAM_CUT', {
        splitTime,
        newMediaId: clip.mediaId ?? clip.id,
        angleId: camera.id,
        trackId: state.multicamRecording?.outputTrackId ?? null,
      })
    },
    takes(state, args) {
      if (!state.multicamRecording?.active) return null
      const time = frameTime(state, args)
      const camera = cameraAt(state, time)
      return camera && clipAt(camera, time) ? null : 'Diese Kamera nimmt hier nicht auf.'
    },
  }
}

/** Playback starts with the click: players that were paused for scrubbing may only start inside of it. */
function startPlayers(range: EditorState['ramPreviewRange'], time: number) {
  // Where the pictures are in memory, no video has to run for them.
  if (range && time >= range.start && time < range.end) return
  const players = globalThis.document?.querySelectorAll<HTMLVideoElement>('video[data-scrub-clip]') ?? []
  for (const player of players) if (player.paused && player.readyState >= 1) player.play().catch(() => {})
}

export function startPlayback(context: CommandContext) {
  if (!context.playhead) return
  startPlayers(context.getState().ramPreviewRange, context.playhead.getTime())
  context.playhead.play(projectDuration(context))
}

/** Plays a stretch and stops at its end, or goes to `restsAt` then. */
export function playRange(
  context: CommandContext,
  start: number,
  end: number | null | undefined,
  restsAt?: number,
) {
  if (!context.playhead) return
  context.playhead.seek(start)
  if (end != null && end > start) context.playhead.setPlayRangeEnd(end, restsAt)
  startPlayback(context)
}
