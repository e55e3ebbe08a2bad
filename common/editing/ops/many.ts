import { getOrMake } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { findTrack, mapAllClips } from './find'
import { followMoves, partnerIndex, soundsOfAll } from './links'
import { isHeld } from './locks'
import { replaceClips } from './replace'
import { rippleOf, shiftTrack } from './ripple'
import { isSyncLocked, keepInStep } from './syncLock'

/** Whole selections in one pass over each track, however many clips they hold. */

export const lengthOf = (clips: readonly TimelineClip[]) =>
  clips.reduce((sum, clip) => sum + clip.duration, 0)

/** The main track, else the one that loses most. */
function leadingTrack({ tracks }: EditorState, gaps: ReadonlyMap<string, TimelineClip[]>) {
  const main = tracks.find((track) => isMainTrack(track) && gaps.has(track.id))
  return main?.id ?? [...gaps].sort(([, a], [, b]) => lengthOf(b) - lengthOf(a))[0]?.[0]
}

/**
 * Of clips that are to go or to move, those that can: what is locked stays, with the sounds beside it. Where none can it
 * means all, so that people are told what holds them.
 */
export function freeWithSounds(
  state: Pick<EditorState, 'tracks' | 'linkedPairs'>,
  ids: ReadonlySet<string>,
): ReadonlySet<string> {
  const held = new Set(
    state.tracks.flatMap((track) =>
      track.clips.filter((clip) => ids.has(clip.id) && isHeld(track, clip)).map(({ id }) => id),
    ),
  )
  if (!held.size) return ids
  const beside = soundsOfAll(state, held)
  const free = new Set([...ids].filter((id) => !held.has(id) && !beside.has(id)))
  return free.size ? free : ids
}

/** Takes clips away with the noises at their edges, but for locked ones; on request what lies behind closes up. */
export function removeClips(state: EditorState, ids: ReadonlySet<string>, closesGaps: boolean): EditorState {
  const gaps = new Map<string, TimelineClip[]>()
  const going = freeWithSounds(state, ids)
  const rest = replaceClips(state, (clip, track) => {
    if (!going.has(clip.id))
      return going.has(clip.sfxForClipId ?? '') && !isHeld(track, clip) ? [] : undefined
    getOrMake(gaps, track.id, () => []).push(clip)
    return []
  })
  if (!closesGaps) return rest
  const changeOf = (clip: TimelineClip) => ({ from: clipEnd(clip), by: -clip.duration })
  const closing = (trackId: string) => rippleOf(rest, trackId, gaps.get(trackId)!.map(changeOf))
  // Tracks with Sync Lock follow the one that leads, whatever was taken from them.
  const lead = leadingTrack(state, gaps)
  const own = [...gaps.keys()].filter((id) => id === lead || !isSyncLocked(state, findTrack(state, id)!))
  const closed = own.reduce((next, trackId) => shiftTrack(next, trackId, closing(trackId)), rest)
  return lead ? keepInStep(rest, closed, new Set(own), closing(lead)) : closed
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
  const isPlaced = (id: string) => placed.has(id) || partners(id).some((other) => placed.has(other))
  const going = freeWithSounds(state, new Set([...ids, ...followers].filter((id) => !isPlaced(id))))
  const rooms = state.tracks.flatMap((track) => {
    const clips = new Set(track.clips.filter(({ id }) => going.has(id)))
    return clips.size > 0 ? roomOf(track, clips, by) : []
  })
  if (!rooms.length) return state
  const step = by > 0 ? Math.min(...rooms) : Math.max(...rooms)
  if (!step) return state
  const moves = new Map<string, number>()
  const moved = mapAllClips(state, (clip) => {
    if (!going.has(clip.id)) return clip
    moves.set(clip.id, step)
    return { ...clip, start: Math.max(0, clip.start + step) }
  })
  return followMoves(moved, moves)
}
