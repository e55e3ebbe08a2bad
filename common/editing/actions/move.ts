import { isCaption } from '@/common/captions'
import {
  type EditorState,
  holdsSounds,
  inTimeOrder,
  isMainTrack,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { hidingNone, layAbove, layAlong } from '../along/lay'
import { clipTitle, formatMinSec, labelled } from '../history/names'
import { pushApart } from '../ops/apart'
import { coverClips, type FoundClip, findClip, findTrack, mapAllClips, setClips } from '../ops/find'
import { followMoves, partnersOf } from '../ops/links'
import { isHeld } from '../ops/locks'
import { inNewOrder, movedIntoGap, withClipAmong, withoutClip } from '../ops/mainTrack'
import { nudgeClips } from '../ops/many'
import { freeOffset, freeStart, nearestFree } from '../ops/place'
import { overlaps, rearrange } from '../ops/ripple'
import { keepInStep, type Ripple, withSyncLock } from '../ops/syncLock'
import { merging, step } from '../reducer/definition'

/** The order of the main track after a clip was dropped somewhere in it. */
function reorderMain(clips: TimelineClip[], clip: TimelineClip, newStart: number): TimelineClip[] {
  const centre = newStart + clip.duration / 2
  const ordered = inTimeOrder(clips)
  const from = ordered.indexOf(clip)
  const under = clips.find(
    (other) => other !== clip && other.start <= centre && centre < other.start + other.duration,
  )
  if (under) {
    const to = ordered.indexOf(under)
    return ordered.with(from, under).with(to, clip)
  }
  const later = ordered.findIndex((other) => other !== clip && other.start > newStart)
  let to = later < 0 ? ordered.length : later
  if (to > from) to--
  return to === from ? clips : ordered.toSpliced(from, 1).toSpliced(to, 0, clip)
}

/** The order after a clip was put in front of another one, or at the end. */
function putBefore(clips: TimelineClip[], clip: TimelineClip, beforeId: string | null): TimelineClip[] {
  const others = inTimeOrder(clips).filter((other) => other !== clip)
  const at = others.findIndex((other) => other.id === beforeId)
  return others.toSpliced(at < 0 ? others.length : at, 0, clip)
}

/** A picture goes with its sound, and needs a free place as well. */
function withRoomForPicture(state: EditorState, { clip, track }: FoundClip, start: number): number {
  const pictures = partnersOf(state, clip.id)
    .map((id) => findClip(state.tracks, id))
    .filter((found) => found !== undefined)
    .filter((found) => found.track !== track && !holdsSounds(found.track))
    .filter((found) => !isMainTrack(found.track) && !isHeld(found.track, found.clip))
  if (!pictures.length) return start
  const moved = new Set([clip.id, ...pictures.map((found) => found.clip.id)])
  const rows = new Set([track, ...pictures.map((found) => found.track)])
  return clip.start + freeOffset([...rows], moved, start - clip.start)
}

interface MoveClip {
  clipId: string
  trackId?: string | null
  newStart: number
  /** On the main track: the clip that follows it from now on, null for none. Without it `newStart` decides. */
  beforeClipId?: string | null
  /** On the main track: into the empty stretch there. */
  intoGap?: boolean
}

function moveClip(state: EditorState, payload: MoveClip): EditorState {
  const { clipId, trackId, newStart, beforeClipId } = payload
  const found = findClip(state.tracks, clipId, trackId)
  if (!found || !Number.isFinite(newStart)) return state
  const { clip, track } = found
  if (isMainTrack(track) && payload.intoGap) {
    const clips = movedIntoGap(track.clips, clip, newStart)
    return clips ? rearrange(state, track.id, clips) : state
  }
  if (isMainTrack(track)) {
    const clips =
      beforeClipId === undefined
        ? reorderMain(track.clips, clip, newStart)
        : putBefore(track.clips, clip, beforeClipId)
    return clips === track.clips ? state : rearrange(state, track.id, inNewOrder(track.clips, clips))
  }
  // The main track decides where its clips lie, so a sound that is linked to one moves as that one does.
  const picture = partnersOf(state, clipId)
    .map((id) => findClip(state.tracks, id))
    .find((partner) => partner && isMainTrack(partner.track))
  if (picture)
    return moveClip(state, {
      clipId: picture.clip.id,
      trackId: picture.track.id,
      newStart: picture.clip.start + newStart - clip.start,
    })
  const others = track.clips.filter((other) => other !== clip)
  const wanted = freeStart(others, clip.duration, newStart)
  const start = Math.max(0, withRoomForPicture(state, found, wanted))
  if (start === clip.start) return state
  return rearrange(
    state,
    track.id,
    track.clips.map((other) => (other === clip ? hidingNone(state.tracks)({ ...clip, start }) : other)),
  )
}

/** What the other clips of a track do when one is taken off it or put on it. */
function rippleFor(before: TimelineClip[], after: TimelineClip[]): Ripple {
  const starts = new Map(after.map((clip) => [clip.id, clip.start]))
  const first = inTimeOrder(before).find(({ id, start }) => (starts.get(id) ?? start) !== start)
  const by = first ? starts.get(first.id)! - first.start : 0
  return (time) => (first && time >= first.start - SAME_TIME_S ? by : 0)
}

interface MoveBetweenTracks {
  clipId: string
  sourceTrackId?: string
  targetTrackId: string
  newStart: number
  /** Others of its track that go there with it. */
  moves?: readonly Pick<MoveClip, 'clipId' | 'newStart'>[]
}

function changeTrack(state: EditorState, payload: MoveBetweenTracks): EditorState {
  const { clipId, sourceTrackId, targetTrackId, newStart } = payload
  const found = findClip(state.tracks, clipId, sourceTrackId)
  const target = findTrack(state, targetTrackId)
  if (!found || !target || target.isMainAudioTrack) return state
  if (found.track === target) return moveClip(state, { clipId, trackId: targetTrackId, newStart })

  const { clip, track } = found
  const left = isMainTrack(track)
    ? withoutClip(track.clips, clip)
    : track.clips.filter((other) => other !== clip)
  // Neither side of the move follows the other.
  const both = new Set([track.id, target.id])
  const closed = rearrange(state, track.id, left)
  const taken = keepInStep(state, closed, both, rippleFor(track.clips, left))
  if (!isMainTrack(target)) {
    // What is said keeps its time.
    if (isCaption(clip) && target.clips.some((other) => overlaps(other, newStart, clip.duration)))
      return coverClips(layAbove(taken, target, { ...clip, start: Math.max(0, newStart) }))
    const { props } = hidingNone(taken.tracks)({ ...clip, start: newStart })
    const there = setClips(taken, target.id, [
      ...target.clips,
      props === clip.props ? clip : { ...clip, props },
    ])
    const free = nearestFree(target.clips, clip.duration, newStart)
    const moved = moveClip(there, { clipId, trackId: target.id, newStart: free })
    // A sound stays with its picture on the main track, and so has no other place when that one is taken.
    const { start } = findClip(moved.tracks, clipId)!.clip
    return target.clips.some((other) => overlaps(other, start, clip.duration)) ? state : coverClips(moved)
  }
  const clips = withClipAmong(target.clips, { ...clip, start: Math.max(0, newStart) })
  const opened = rearrange(taken, target.id, clips)
  const placed = keepInStep(taken, opened, both, rippleFor(target.clips, clips))
  const delta = clips.find((other) => other.id === clipId)!.start - clip.start
  return coverClips(delta ? followMoves(placed, new Map([[clipId, delta]])) : placed)
}

/** All at once: on their way they follow none of the pictures that they leave. */
const moveBetweenTracks = (state: EditorState, { moves = [], ...first }: MoveBetweenTracks): EditorState =>
  [first, ...moves].reduce((next, move) => changeTrack(next, { ...first, ...move }), state)

export const moveActions = {
  MOVE_CLIP: merging(moveClip, ({ clipId, newStart }, after, before) =>
    labelled('Verschieben', clipTitle(clipId, after, before), `auf ${formatMinSec(newStart)}`),
  ),
  /** All at once: on their way they take no time from each other. */
  MOVE_ALONG: step((state, { moves }: { moves: readonly MoveClip[] }) => {
    // On the main track a place is an order, not a time.
    const inOrder = new Set(state.tracks.find(isMainTrack)?.clips.map(({ id }) => id))
    const goesInTurn = ({ clipId }: MoveClip) => inOrder.has(clipId) || partnersOf(state, clipId).length > 0
    const places = moves.flatMap((move) => {
      const clip = goesInTurn(move) ? undefined : findClip(state.tracks, move.clipId)?.clip
      return clip ? [[clip.id, { ...clip, start: Math.max(0, move.newStart) }] as const] : []
    })
    return moves.filter(goesInTurn).reduce(moveClip, layAlong(state, new Map(places)))
  }, 'Verschieben'),
  /** Of the main track a single clip changes places with its neighbour. */
  NUDGE_CLIPS: merging((state, { clipIds, by }: { clipIds: string[]; by: number }) => {
    const found = clipIds.length === 1 ? findClip(state.tracks, clipIds[0]) : undefined
    if (found && isMainTrack(found.track))
      return moveClip(state, { clipId: found.clip.id, newStart: Math.max(0, found.clip.start + by) })
    const ids = new Set(clipIds)
    const nudged = nudgeClips(state, ids, by)
    const placed = hidingNone(nudged.tracks)
    return mapAllClips(nudged, (clip) => (ids.has(clip.id) ? placed(clip) : clip))
  }, 'Verschieben'),
  MOVE_CLIP_BETWEEN_TRACKS: step(moveBetweenTracks, 'Auf andere Spur verschieben'),
  INSERT_TRACK_AND_MOVE_CLIP: step(
    (
      state,
      payload: Omit<MoveBetweenTracks, 'targetTrackId'> & { newTrack: TimelineTrack; insertIndex: number },
    ) => {
      const found = findClip(state.tracks, payload.clipId, payload.sourceTrackId)
      if (!found) return state
      const { syncLock } = found.track
      const track = withSyncLock({ ...payload.newTrack, ...(syncLock !== undefined && { syncLock }) })
      const tracks = state.tracks.toSpliced(payload.insertIndex, 0, track)
      return moveBetweenTracks({ ...state, tracks }, { ...payload, targetTrackId: payload.newTrack.id })
    },
  ),
  CLEANUP_TRACK_OVERLAPS: {
    undo: 'none' as const,
    label: 'Platz für längere Clips',
    reduce: (state: EditorState, payload: { trackId?: string } | undefined) =>
      state.tracks
        .filter((track) => !payload?.trackId || track.id === payload.trackId)
        .reduce((next, track) => pushApart(next, track.id), state),
  },
}
