import { actionWith, type EditorAction, editorReducer, heldClips, TAKE_S } from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  isDrawn,
  isOfClip,
  leadsFilm,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { areTogether } from '../shapes/ground'

export const isAround = (clip: TimelineClip, time: number) =>
  clip.start < time - CUT_TOLERANCE_S && clipEnd(clip) > time + CUT_TOLERANCE_S

/** Nobody lets a cutaway run that long, which may lie over a cut to hide it. */
const CAMERA_S = 20

/** Takes of other cameras above the film: cut where something comes between or is gone, their parts stay in time with it. */
export function takesAround({ tracks }: EditorState, time: number, longerThan = TAKE_S): string[] {
  const held = heldClips(tracks)
  const isTake = ({ id, type, duration }: TimelineClip) =>
    type === 'video' && duration > longerThan && !held.has(id)
  return tracks
    .filter((track) => isDrawn(track) && !leadsFilm(track) && !track.hidden)
    .flatMap(({ clips }) => clips.filter((clip) => isTake(clip) && isAround(clip, time)))
    .map(({ id }) => id)
}

/** Cuts other cameras beside a piece of the film that changes, or gets another start: their parts then go along. */
export function cutTakes(state: EditorState, clip: TimelineClip, track: TimelineTrack, start: number) {
  const cuts: EditorAction[] = []
  // Somebody may speak over pictures from anywhere; cameras run beside pieces of one recording.
  const isOfOne = track.clips.some((one) => one.id !== clip.id && one.mediaId === clip.mediaId)
  if (!leadsFilm(track) || !clip.mediaId || !isOfOne) return cuts
  // What begins with the film and lies over several pieces would stay.
  const before = start || clipEnd(inTimeOrder(track.clips)[0]!)
  const times = [clip.start, clipEnd(clip), start < clip.start ? before : start + clip.duration]
  const takes = times.flatMap((time) => takesAround(state, time, CAMERA_S))
  for (const splitTime of times) {
    const parts = takesAround(cuts.reduce(editorReducer, state), splitTime, 0)
    const own = parts.filter((id) => takes.some((take) => isOfClip(id, take)))
    cuts.push(...own.map((clipId) => actionWith('SPLIT_CLIP', { clipId, splitTime })))
  }
  return cuts
}

/** They lose what the film loses with a piece. They have their track for themselves there: what else lies over it isn't cut. */
export function withoutTakes(state: EditorState, gone: TimelineClip): EditorAction[] {
  const [inTime, outTime] = [gone.start, clipEnd(gone)]
  const takes = new Set([inTime, outTime].flatMap((at) => takesAround(state, at)))
  const isCamera = (one: TimelineClip, { clips }: TimelineTrack) =>
    clips.some(({ id, mediaId }) => takes.has(id) && mediaId === one.mediaId)
  const trackIds = state.tracks
    .filter(({ clips }) => clips.some(({ id }) => takes.has(id)))
    .filter((track) => track.clips.every((one) => !areTogether(one, gone) || isCamera(one, track)))
    .map(({ id }) => id)
  return trackIds.length > 0 ? [{ type: 'LIFT_RANGE', payload: { inTime, outTime, trackIds } }] : []
}
