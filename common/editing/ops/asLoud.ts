import {
  anyTrackSolo,
  gainThrough,
  isTrackAudible,
  isTrackMuted,
  isTrackSolo,
  soundTrackOf,
} from '@/common/audio'
import { millionths } from '@/common/basics'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { withPart } from './find'

type Mix = Pick<EditorState, 'tracks' | 'trackControls'>

const gainOf = ({ tracks, trackControls }: Mix, track: TimelineTrack) =>
  gainThrough(track, tracks, trackControls)

/** What the track behind a track, through which its sound passes, leaves of it. */
function gainBehind(mix: Mix, track: TimelineTrack): number {
  const behind = soundTrackOf(track, mix.tracks)
  return behind ? gainOf(mix, behind) : 1
}

/** Whether sounds of other tracks can be as loud through a video track: not on one that is silent, hidden or fades. */
export function canCarrySounds(mix: Mix, track: TimelineTrack): boolean {
  const way = [track, soundTrackOf(track, mix.tracks)]
  return (
    !track.hidden &&
    isTrackAudible(track, mix.tracks, mix.trackControls) &&
    gainOf(mix, track) > 0 &&
    !way.some((one) => one?.automationKeyframes?.volume?.length)
  )
}

/** The track's level times a factor; what is silent can't be made up for. */
const louder = ({ gauge = 100 }: TimelineTrack, factor: number): Partial<TimelineTrack> =>
  factor === 1 || !Number.isFinite(factor) ? {} : { gauge: millionths(gauge * factor) }

/** What is drawn on a track, at other times. */
export function retimed(
  { automationKeyframes = {} }: TimelineTrack,
  timeOf: (time: number) => number,
): Pick<TimelineTrack, 'automationKeyframes'> {
  const moved = Object.entries(automationKeyframes).map(([param, points]) => [
    param,
    points.map((point) => ({ ...point, time: timeOf(point.time) })),
  ])
  return moved.length > 0 ? { automationKeyframes: Object.fromEntries(moved) } : {}
}

/** How a sound track has to be for a sound to be as loud there as on a video track; null when any will do. */
export function likeVideoTrack(mix: Mix, track: TimelineTrack): TimelineTrack | null {
  const { tracks, trackControls } = mix
  const gauge = Math.round(gainOf(mix, track) * 1e8) / 1e6
  const automationKeyframes = track.automationKeyframes ?? soundTrackOf(track, tracks)?.automationKeyframes
  const solo = anyTrackSolo(tracks, trackControls) && isTrackAudible(track, tracks, trackControls)
  const muted =
    track.hidden || [track, soundTrackOf(track, tracks)].some((one) => isTrackMuted(one, trackControls))
  return gauge === 100 && !automationKeyframes && !solo && !muted
    ? null
    : { id: '', name: '', type: 'audio', clips: [], gauge, automationKeyframes, solo, muted }
}

/** Clips of a track for one that others are heard on: what was cut of cameras beside a recorder stays mute. */
export const muteAs = ({ muted }: TimelineTrack, clips: TimelineClip[]): TimelineClip[] =>
  muted ? clips.map((clip) => withPart(clip, 'audio', { muted })) : clips

/** A track inside of a composition that begins at `start` and is heard through `home`: as loud as before. */
export function nestedTrack(mix: Mix, track: TimelineTrack, home: TimelineTrack, start: number) {
  // What it does to its clips it goes on doing to the composition, and no more when that is changed.
  if (track === home)
    return { ...track, gauge: 100, muted: false, hidden: false, automationKeyframes: undefined }
  const factor = gainBehind(mix, track) / gainOf(mix, home)
  return { ...track, ...louder(track, factor), ...retimed(track, (time) => time - start) }
}

/**
 * A track that leaves a composition which was seen and heard through `home`: as loud as before. Solo counts only among
 * `beside`.
 */
export function dissolvedTrack(
  mix: Mix,
  track: TimelineTrack,
  beside: readonly TimelineTrack[],
  home: TimelineTrack,
  timeOf: (time: number) => number,
): TimelineTrack {
  const factor = gainOf(mix, home) / gainBehind(mix, track)
  return {
    ...track,
    ...louder(track, factor),
    ...(home.automationKeyframes && { automationKeyframes: home.automationKeyframes }),
    ...retimed(track, timeOf),
    ...(home.hidden && { hidden: true }),
    muted: isTrackMuted(home, mix.trackControls) || !isTrackAudible(track, beside, mix.trackControls),
    solo: [home, soundTrackOf(home, mix.tracks)].some((one) => isTrackSolo(one, mix.trackControls)),
  }
}
