import { generateId } from '@/common/basics'
import { isCaption } from '@/common/captions'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import type { Places } from './belongings'
import { READ_S } from './besideLeader'
import { pieceOf } from './cut'
import { coverClips } from './find'
import { soundsFollow } from './follow'
import { followMoves, withLinkedSounds } from './links'
import { isHeld } from './locks'
import { replaceClips } from './replace'
import { isAtSamePlace } from './textRows'

/** In less nobody reads a title. */
const READ_TITLE_S = 1

/** Of two texts that would hide each other, the first one ends earlier, or the second one begins later. */
function oneAfterAnother(first: TimelineClip, second: TimelineClip): TimelineClip[] | undefined {
  const areCaptions = isCaption(first) && isCaption(second)
  const areTitles = first.type === 'text' && second.type === 'text' && isAtSamePlace(first, second)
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
  for (const clip of inTimeOrder(clips)) {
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

/** Puts clips where they belong beside their pictures, and takes those away whose picture is gone. */
export function takeAlong(after: EditorState, places: Places): EditorState {
  if (places.size === 0) return after
  const gone = after.tracks.flatMap((track) =>
    track.clips.filter((clip) => places.get(clip.id) === null && !isHeld(track, clip)).map(({ id }) => id),
  )
  const goneToo = new Set(gone.length > 0 ? withLinkedSounds(after, gone) : [])
  const left =
    gone.length > 0
      ? replaceClips(after, (clip, track) => (goneToo.has(clip.id) && !isHeld(track, clip) ? [] : undefined))
      : after
  const trackControls = { ...left.trackControls }
  const moves = new Map<string, number>()
  const tracks = left.tracks.flatMap((track) => {
    const come = new Set<string>()
    const clips = track.clips.map((clip) => {
      const place = isHeld(track, clip) ? undefined : places.get(clip.id)
      if (!place || place === clip) return clip
      come.add(clip.id)
      if (place.start !== clip.start) moves.set(clip.id, place.start - clip.start)
      return place
    })
    if (come.size === 0) return [track]
    // Titles of a picture that is gone are told of, and take no time from others.
    const isLeftOver = (clip: TimelineClip) => !isCaption(clip) && places.has(clip.id) && !come.has(clip.id)
    const rows: TimelineTrack[] = []
    for (let rest = clips; rest.length > 0; ) {
      const { row, crowded } = inARow(rest, come, isLeftOver)
      const id = rows.length > 0 ? generateId(`track_${track.type}`) : track.id
      if (trackControls[track.id]) trackControls[id] = trackControls[track.id]!
      rows.unshift({ ...track, id, clips: row })
      rest = crowded
    }
    return rows
  })
  const laid = coverClips({ ...left, tracks, trackControls })
  const isLed = left.linkedPairs.some((pair) => places.has(pair.videoClipId) || places.has(pair.audioClipId))
  return isLed ? soundsFollow(left, followMoves(laid, moves)) : laid
}
