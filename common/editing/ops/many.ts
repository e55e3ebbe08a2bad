import {
  clipEnd,
  type EditorState,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mapKeeping, withClips } from './find'
import { followMoves, partnerIndex } from './links'
import { isHeld } from './locks'
import { replaceClips } from './replace'
import { ADJACENT, shiftTrack } from './ripple'

/** Whole selections in one pass over each track, however many clips they hold. */

/** Takes clips away, but for locked ones; on request what lies behind closes up. */
export function removeClips(state: EditorState, ids: ReadonlySet<string>, closesGaps: boolean): EditorState {
  const gaps = new Map<string, TimelineClip[]>()
  const rest = replaceClips(state, (clip, track) => {
    if (!ids.has(clip.id) || isHeld(track, clip)) return undefined
    const removed = gaps.get(track.id)
    if (removed) removed.push(clip)
    else gaps.set(track.id, [clip])
    return []
  })
  if (!closesGaps) return rest
  let next = rest
  for (const [trackId, removed] of gaps) {
    removed.sort((a, b) => a.start - b.start)
    // Clips are asked for in time order, so each gap is passed once.
    let passed = 0
    let by = 0
    next = shiftTrack(next, trackId, ({ start }) => {
      for (; passed < removed.length && clipEnd(removed[passed]!) <= start + ADJACENT; passed++)
        by -= removed[passed]!.duration
      return by
    })
  }
  return next
}

/** How far clips of a track can move together before one meets a clip that stays, or time 0. */
function roomOf({ clips }: TimelineTrack, moving: ReadonlySet<TimelineClip>, by: number): number {
  const ordered = clips.toSorted((a, b) => a.start - b.start)
  let room = Math.abs(by)
  for (const [index, clip] of ordered.entries()) {
    if (!moving.has(clip)) continue
    const neighbour = ordered[by > 0 ? index + 1 : index - 1]
    if (neighbour && moving.has(neighbour)) continue
    const gap =
      by > 0
        ? (neighbour?.start ?? Number.POSITIVE_INFINITY) - clipEnd(clip)
        : clip.start - (neighbour ? clipEnd(neighbour) : 0)
    room = Math.min(room, Math.max(0, gap))
  }
  return Math.sign(by) * room
}

/** Moves clips by one amount, so that they keep their places to each other. The main track places its own. */
export function nudgeClips(state: EditorState, ids: ReadonlySet<string>, by: number): EditorState {
  const placed = new Set(state.tracks.filter(isMainTrack).flatMap(({ clips }) => clips.map(({ id }) => id)))
  const partners = partnerIndex(state.linkedPairs)
  // Who follows needs room as well.
  const followers = [...ids]
    .flatMap(partners)
    .filter((partner) => partners(partner).every((other) => ids.has(other)))
  const all = new Set([...ids, ...followers])
  const isFree = (track: TimelineTrack, clip: TimelineClip) =>
    all.has(clip.id) && !isHeld(track, clip) && !partners(clip.id).some((id) => placed.has(id))
  const moving = new Map(
    state.tracks
      .filter((track) => !isMainTrack(track))
      .map((track) => [track.id, new Set(track.clips.filter((clip) => isFree(track, clip)))] as const)
      .filter(([, clips]) => clips.size > 0),
  )
  const rooms = state.tracks.flatMap((track) => {
    const clips = moving.get(track.id)
    return clips ? [roomOf(track, clips, by)] : []
  })
  if (!rooms.length) return state
  const step = by > 0 ? Math.min(...rooms) : Math.max(...rooms)
  if (!step) return state
  const moves = new Map<string, number>()
  const tracks = mapKeeping(state.tracks, (track) => {
    const clips = moving.get(track.id)
    if (!clips) return track
    return withClips(
      track,
      track.clips.map((clip) => {
        if (!clips.has(clip)) return clip
        moves.set(clip.id, step)
        return { ...clip, start: Math.max(0, clip.start + step) }
      }),
    )
  })
  return followMoves({ ...state, tracks }, moves)
}
