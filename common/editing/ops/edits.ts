import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  type TimelineClip,
  type TimelineTrack,
  type TrackControls,
} from '@/common/project'
import { cutClip } from './cut'
import { allClips, mapKeeping, updateTrack, withClips } from './find'
import { followMoves, movesBetween, soundsOf } from './links'
import { isHeld } from './locks'
import { outsideRange, RANGE_EPSILON } from './range'
import { replaceClips } from './replace'
import { ledFromElsewhere } from './ripple'

/** Keeps sync-locked tracks in step with an insert on another one. */
function applySyncLockShift(
  tracks: TimelineTrack[],
  excludedTrackId: string | null,
  delta: number,
  atTime: number,
  trackControls: TrackControls,
): TimelineTrack[] {
  if (!delta) return tracks
  return mapKeeping(tracks, (track) =>
    track.id === excludedTrackId || trackControls[track.id]?.syncLock !== true
      ? track
      : withClips(
          track,
          mapKeeping(track.clips, (clip) =>
            clip.start >= atTime - RANGE_EPSILON ? { ...clip, start: Math.max(0, clip.start + delta) } : clip,
          ),
        ),
  )
}

type Placed = { trackId: string; clip: TimelineClip }

const addInOrder = (state: EditorState, { trackId, clip }: Placed) =>
  updateTrack(state, trackId, (track) => withClips(track, inTimeOrder([...track.clips, clip])))

/** Puts clips on their tracks in place of whatever lies under them. */
export function overwriteWith(
  state: EditorState,
  placed: Placed[],
  suffixes: [string, string] = ['_ovL', '_ovR'],
) {
  const under = new Map(placed.map(({ trackId, clip }) => [trackId, clip]))
  const cleared = replaceClips(state, (clip, track) => {
    const over = under.get(track.id)
    return over && outsideRange(clip, { inTime: over.start, outTime: clipEnd(over) }, suffixes)
  })
  return placed.reduce(addInOrder, cleared)
}

/** Puts clips on their tracks and moves later material aside, on sync-locked tracks too. */
export function insertWith(
  state: EditorState,
  placed: Placed[],
  suffixes: [string, string] = ['_insL', '_insR'],
) {
  const [first] = placed
  if (!first) return state
  const { start, duration } = first.clip
  const targets = new Set(placed.map(({ trackId }) => trackId))
  // Sounds make room with their pictures, not without them.
  const there = allClips(state.tracks.filter(({ id }) => targets.has(id)))
  const led = ledFromElsewhere(state, there)
  const isUnder = (clip: TimelineClip) =>
    clip.start < start - RANGE_EPSILON && clipEnd(clip) > start + RANGE_EPSILON
  const divided = there.filter((clip) => isUnder(clip) && !led.has(clip.id))
  const ids = new Set(divided.flatMap(({ id }) => [id, ...soundsOf(state, id)]))
  const cut = replaceClips(state, (clip, track) =>
    ids.has(clip.id) && isUnder(clip) && !isHeld(track, clip) ? cutClip(clip, start, suffixes) : undefined,
  )
  const later = (clip: TimelineClip) =>
    clip.start >= start - RANGE_EPSILON && !led.has(clip.id)
      ? { ...clip, start: clip.start + duration }
      : clip
  const opened = mapKeeping(cut.tracks, (track) =>
    targets.has(track.id) ? withClips(track, mapKeeping(track.clips, later)) : track,
  )
  const controls: TrackControls = { ...state.trackControls }
  for (const track of state.tracks)
    if (track.syncLock) controls[track.id] = { ...controls[track.id], syncLock: true }
  for (const id of targets) if (controls[id]) controls[id] = { ...controls[id], syncLock: false }
  const tracks = applySyncLockShift(opened, first.trackId, duration, start, controls)
  const moves = movesBetween(allClips(cut.tracks), allClips(tracks))
  return placed.reduce(addInOrder, followMoves({ ...cut, tracks }, moves))
}
