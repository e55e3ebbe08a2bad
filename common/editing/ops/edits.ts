/*
 * Puts clips on tracks, either over what lies there or by moving it aside. Overwriting clears the
 * range of the new clip on its track, then joins voices that lost their picture to the piece they
 * run on from. Inserting cuts what lies across the start, moves later clips by the first clip's
 * duration, and lets their sounds and the sync-locked tracks follow. In both, the new clips go in
 * last, so neither clearing nor shifting touches them.
 */
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isSameTime,
  type LinkedPair,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { cutClip } from './cut'
import { allClips, findClip, mapKeeping, mapTracks, updateTrack, withClips } from './find'
import { isThroughEdit, joinClips } from './join'
import { followMoves, ledOn, linkPair, movesBetween, soundsOf, soundsOfAll } from './links'
import { isHeld } from './locks'
import { outsideRange, RANGE_EPSILON } from './range'
import { replaceClips } from './replace'
import { keepInStep } from './syncLock'
import { goesOn } from './takes'

type Placed = { trackId: string; clip: TimelineClip }

const addInOrder = (state: EditorState, { trackId, clip }: Placed) =>
  updateTrack(state, trackId, (track) => withClips(track, inTimeOrder([...track.clips, clip])))

/** The voice of a picture that was covered whole goes on below, as a part of the one that it goes on from, or into. */
function withVoicesBelow(before: EditorState, after: EditorState): EditorState {
  if (before.linkedPairs === after.linkedPairs) return after
  const led = new Set(after.linkedPairs.map(({ audioClipId }) => audioClipId))
  // Sounds that were in a pair before the edit and are in none after it.
  const left = new Set(
    before.linkedPairs.flatMap((pair) => (led.has(pair.audioClipId) ? [] : pair.audioClipId)),
  )
  if (!left.size) return after
  return mapTracks(after, (track) => {
    if (!track.clips.some(({ id }) => left.has(id))) return track
    const joined: TimelineClip[] = []
    for (const clip of inTimeOrder(track.clips)) {
      const last = joined.at(-1)
      const isBelow = last && (left.has(clip.id) || left.has(last.id)) && isThroughEdit(last, clip)
      // Held clips are not joined. A joined piece takes the id of the one that kept its pair, so
      // that its link still holds.
      if (!isBelow || isHeld(track, clip) || isHeld(track, last)) joined.push(clip)
      else joined.splice(-1, 1, { ...joinClips(last, clip), id: left.has(last.id) ? clip.id : last.id })
    }
    return withClips(track, joined)
  })
}

/** Puts clips on their tracks in place of whatever lies under them. */
export function overwriteWith(
  state: EditorState,
  placed: Placed[],
  suffixes: [string, string] = ['_ovL', '_ovR'],
) {
  // One clip for each track: of two on the same track, the last alone would clear its range.
  const under = new Map(placed.map(({ trackId, clip }) => [trackId, clip]))
  const cleared = replaceClips(state, (clip, track) => {
    const over = under.get(track.id)
    return over && outsideRange(clip, { inTime: over.start, outTime: clipEnd(over) }, suffixes)
  })
  return placed.reduce(addInOrder, withVoicesBelow(state, cleared))
}

/** Voices of a picture that go on below what was laid over it there, until their next piece. */
const coveredVoices = (state: EditorState, picture: TimelineClip) =>
  soundsOf(state, picture.id).filter((id, _, own) => {
    // A voice that is not found has no others to compare with, and so is filtered out.
    const voice = findClip(state.tracks, id)
    const others = voice?.track.clips.filter((clip) => !own.includes(clip.id))
    return others?.some((next) => goesOn({ clip: voice!.clip, picture }, next))
  })

/** Puts clips on their tracks and moves later material aside, on sync-locked tracks too. */
export function insertWith(state: EditorState, placed: Placed[]) {
  // The first clip alone sets where the gap opens and how long it is.
  const [first] = placed
  if (!first) return state
  const { start, duration } = first.clip
  const targets = new Set(placed.map(({ trackId }) => trackId))
  const there = allClips(state.tracks.filter(({ id }) => targets.has(id)))
  // Sounds make room with their pictures, not without them.
  const led = ledOn(state, ...state.tracks.filter(({ id }) => targets.has(id)))
  const isUnder = (clip: TimelineClip) =>
    clip.start < start - RANGE_EPSILON && clipEnd(clip) > start + RANGE_EPSILON
  // With 4 seconds inserted at 10, a clip from 8 to 14 is cut at 10, and its right piece moves to
  // 14.
  const divided = new Set(there.filter((clip) => isUnder(clip) && !led.has(clip.id)))
  const sounds = soundsOfAll(state, new Set([...divided].map(({ id }) => id)))
  // Where the insert falls on a cut, a voice from ahead of it may run on below the clip behind.
  const behind = there.find((clip) => isSameTime(clip.start, start))
  const ahead = behind && there.filter((clip) => isSameTime(clipEnd(clip), start))
  const covered = new Set(ahead?.flatMap((clip) => coveredVoices(state, clip)))
  const isCut = (clip: TimelineClip, track: TimelineTrack) =>
    divided.has(clip) ||
    ((sounds.has(clip.id) || covered.has(clip.id)) && isUnder(clip) && !isHeld(track, clip))
  const pieces = replaceClips(state, (clip, track) =>
    isCut(clip, track) ? cutClip(clip, start, ['_insL', '_insR']) : undefined,
  )
  // These ids must match the right suffix of the cut above, as the pairs of those pieces are then
  // given to the clip behind.
  const rests = new Set([...covered].map((id) => `${id}_insR`))
  const withBehind = (pair: LinkedPair) =>
    behind && rests.has(pair.audioClipId) ? linkPair(behind.id, pair.audioClipId) : pair
  const cut = { ...pieces, linkedPairs: mapKeeping(pieces.linkedPairs, withBehind) }
  // Led sounds are passed over here, since followMoves shifts them by the moves of their pictures;
  // moved here as well, they would go twice.
  const later = (clip: TimelineClip) =>
    clip.start >= start - RANGE_EPSILON && !led.has(clip.id)
      ? { ...clip, start: clip.start + duration }
      : clip
  const opened = mapKeeping(cut.tracks, (track) =>
    targets.has(track.id) ? withClips(track, mapKeeping(track.clips, later)) : track,
  )
  const moves = movesBetween(allClips(cut.tracks), allClips(opened))
  const shifted = followMoves({ ...cut, tracks: opened }, moves)
  const ripple = (time: number) => (time >= start - RANGE_EPSILON ? duration : 0)
  return placed.reduce(addInOrder, keepInStep(cut, shifted, targets, ripple))
}
