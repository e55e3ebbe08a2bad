import { generateId } from '@/common/basics'
import { besideCaptions, isCaption } from '@/common/captions'
import { nextNumbered } from '@/common/names'
import {
  clipEnd,
  clipIs,
  type EditorState,
  inTimeOrder,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { pieceOf } from '../ops/cut'
import { coverClips } from '../ops/find'
import { followMoves, withLinkedSounds } from '../ops/links'
import { isHeld } from '../ops/locks'
import { removeClips } from '../ops/many'
import { isFreeAmong, overlaps } from '../ops/ripple'
import { restOf } from './captions'
import { READ_S } from './film/fitted'
import { isAtSamePlace } from './film/textRows'
import type { Places } from './rule'
import { linkedSoundsAlong, namingAsNow } from './sounds/linked'

/** In less nobody reads a title. */
const READ_TITLE_S = 1

/** Of two titles or drawings that would hide each other, the first ends earlier, or the second begins later. */
function oneAfterAnother(first: TimelineClip, second: TimelineClip): TimelineClip[] | undefined {
  const areCaptions = isCaption(first) && isCaption(second)
  const areTitles = first.type === second.type && !clipIs(first, 'medium') && isAtSamePlace(first, second)
  if (!areCaptions && !areTitles) return undefined
  const least = areCaptions ? READ_S : READ_TITLE_S - SAME_TIME_S
  const [ahead, beyond] = [second.start - first.start, clipEnd(second) - clipEnd(first)]
  if (ahead >= least && !first.locked) return [pieceOf(first, 0, ahead, first.id), second]
  if (beyond < least || second.locked) return undefined
  return [first, pieceOf(second, second.duration - beyond, second.duration, second.id)]
}

/** Clips of a track of which some have come to lie elsewhere; those that find no room there are told apart. */
function inARow(
  clips: TimelineClip[],
  come: ReadonlySet<string>,
  isLeftOver: (clip: TimelineClip) => boolean,
) {
  const hasCome = ({ id }: TimelineClip) => come.has(id)
  const row: TimelineClip[] = []
  const crowded: TimelineClip[] = []
  for (const clip of clips) {
    const last = row.at(-1)
    const isFree = !last || clip.start > clipEnd(last) - SAME_TIME_S || !(hasCome(last) || hasCome(clip))
    const both = isFree || isLeftOver(clip) ? undefined : oneAfterAnother(last, clip)
    if (isFree) row.push(clip)
    else if (both && (both[1] === clip || !isLeftOver(last))) row.splice(-1, 1, ...both)
    else if (hasCome(clip)) crowded.push(clip)
    else crowded.push(...row.splice(-1, 1, clip))
  }
  return { row, crowded }
}

const stemOf = (name: string) => name.replace(/ \d+$/, '')

/** Whether a track was made for what found no room on another one, or might have been. */
const isRowLike = (row: TimelineTrack, { id, type, name, hidden, muted }: TimelineTrack) =>
  row.id !== id &&
  !row.locked &&
  row.type === type &&
  stemOf(row.name) === stemOf(name) &&
  row.hidden === hidden &&
  row.muted === muted

/** Captions stand where they hide none of those that are seen at the same time. */
export function hidingNone(tracks: readonly TimelineTrack[]) {
  const seen = tracks.flatMap(({ hidden, clips }) => (hidden ? [] : clips.filter(isCaption)))
  const isBeside = (clip: TimelineClip) => (other: TimelineClip) =>
    other.id !== clip.id && overlaps(other, clip.start, clip.duration)
  return (clip: TimelineClip) => (isCaption(clip) ? besideCaptions(clip, seen.filter(isBeside(clip))) : clip)
}

/** Lays a clip that found no room on a track at its time right above it, on another one like it or on a new one. */
export function layAbove(state: EditorState, track: TimelineTrack, clip: TimelineClip): EditorState {
  const { tracks, trackControls } = state
  const isFree = ({ clips }: TimelineTrack) => isFreeAmong(clips, clip)
  const own = tracks.findIndex(({ id }) => id === track.id)
  // Only right above it nothing comes to lie before or behind something else.
  const others = tracks.findLastIndex((row, at) => at < own && !isRowLike(row, track))
  const free = tracks.findIndex((row, at) => at > others && at < own && isFree(row))
  const id = generateId(`track_${track.type}`)
  const name = nextNumbered(stemOf(track.name), tracks, 2)
  const row = tracks[free] ?? { ...track, id, name, clips: [] }
  const filled = { ...row, clips: inTimeOrder([...row.clips, hidingNone(tracks)(clip)]) }
  const isNew = free < 0
  const control = isNew && trackControls[track.id]
  return {
    ...state,
    tracks: tracks.toSpliced(isNew ? own : free, isNew ? 0 : 1, filled),
    ...(control && { trackControls: { ...trackControls, [row.id]: control } }),
  }
}

/** Puts clips where they belong beside their pictures, and takes those away whose picture is gone. */
export function layAlong(after: EditorState, places: Places): EditorState {
  if (places.size === 0) return after
  const gone: string[] = []
  for (const track of after.tracks)
    for (const clip of track.clips)
      if (places.get(clip.id) === null && !isHeld(track, clip)) gone.push(clip.id)
  const left = gone.length > 0 ? removeClips(after, new Set(withLinkedSounds(after, gone)), false) : after
  const moves = new Map<string, number>()
  const isLinked = left.linkedPairs.length > 0
  const others: { track: TimelineTrack; clips: TimelineClip[] }[] = []
  const tracks = left.tracks.map((track) => {
    const come = new Set<string>()
    const clips = track.clips.flatMap((clip) => {
      const wanted = places.get(clip.id)
      if (!wanted || wanted === clip || isHeld(track, clip)) return clip
      const place = gone.length > 0 ? namingAsNow(wanted, clip) : wanted
      come.add(clip.id)
      if (isLinked && place.start !== clip.start) moves.set(clip.id, place.start - clip.start)
      const rest = place.duration < clip.duration && places.get(restOf(clip))
      if (rest) come.add(rest.id)
      return rest ? [place, rest] : place
    })
    if (come.size === 0) return track
    const ordered = inTimeOrder(clips)
    // Titles of a picture that is gone are told of, and take no time from others.
    const isLeftOver = (clip: TimelineClip) => !isCaption(clip) && places.has(clip.id) && !come.has(clip.id)
    const { row, crowded } = inARow(ordered, come, isLeftOver)
    if (crowded.length > 0) others.push({ track, clips: crowded })
    return { ...track, clips: row }
  })
  const roomy = others.reduce<EditorState>(
    (state, { track, clips }) => clips.reduce((next, clip) => layAbove(next, track, clip), state),
    { ...left, tracks },
  )
  const laid = coverClips(roomy)
  const isLed = left.linkedPairs.some((pair) => places.has(pair.videoClipId) || places.has(pair.audioClipId))
  return isLed ? linkedSoundsAlong(left, followMoves(laid, moves)) : laid
}
