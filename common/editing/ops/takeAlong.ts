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
import { belongings } from './belongings'
import { READ_S } from './besideLeader'
import { pieceOf } from './cut'
import { allClips, coverClips } from './find'
import { soundsFollow } from './follow'
import { followMoves, movesBetween, withLinkedSounds } from './links'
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

/** Lets captions, and what lies over one picture alone, go with the pictures that an edit has changed. */
export function takeAlong(before: EditorState, after: EditorState): EditorState {
  const places = belongings(before, after)
  if (places.size === 0) return after
  const gone = after.tracks.flatMap((track) =>
    track.clips.filter((clip) => places.get(clip.id) === null && !isHeld(track, clip)).map(({ id }) => id),
  )
  const goneToo = new Set(withLinkedSounds(after, gone))
  const left = replaceClips(after, (clip, track) =>
    goneToo.has(clip.id) && !isHeld(track, clip) ? [] : undefined,
  )
  const trackControls = { ...left.trackControls }
  const tracks = left.tracks.flatMap((track) => {
    const clips = track.clips.map((clip) => (!isHeld(track, clip) && places.get(clip.id)) || clip)
    const come = new Set(clips.filter((clip, i) => clip !== track.clips[i]).map(({ id }) => id))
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
  const moves = movesBetween(allClips(left.tracks), allClips(tracks))
  return coverClips(soundsFollow(left, followMoves({ ...left, tracks, trackControls }, moves)))
}
