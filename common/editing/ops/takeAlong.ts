import { generateId } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { clipEnd, type EditorState, inTimeOrder, SAME_TIME_S, type TimelineClip } from '@/common/project'
import { belongings } from './belongings'
import { READ_S } from './besideLeader'
import { pieceOf } from './cut'
import { allClips, coverClips } from './find'
import { soundsFollow } from './follow'
import { followMoves, movesBetween, withLinkedSounds } from './links'
import { isHeld } from './locks'
import { replaceClips } from './replace'

/** Of two captions that would be read at once, the first one ends earlier, or the second one begins later. */
function oneAfterAnother(first: TimelineClip, second: TimelineClip): TimelineClip[] | undefined {
  if (!isCaption(first) || !isCaption(second)) return undefined
  const [ahead, beyond] = [second.start - first.start, clipEnd(second) - clipEnd(first)]
  if (ahead >= READ_S && !first.locked) return [pieceOf(first, 0, ahead, first.id), second]
  if (beyond < READ_S || second.locked) return undefined
  return [first, pieceOf(second, second.duration - beyond, second.duration, second.id)]
}

/** Clips of a track of which some have come to lie elsewhere; those that find no room there are told apart. */
function inARow(clips: TimelineClip[], come: ReadonlySet<string>) {
  const hasCome = ({ id }: TimelineClip) => come.has(id)
  const row: TimelineClip[] = []
  const crowded: TimelineClip[] = []
  for (const clip of inTimeOrder(clips)) {
    const last = row.at(-1)
    const isFree = !last || clip.start > clipEnd(last) - SAME_TIME_S || !(hasCome(last) || hasCome(clip))
    const both = isFree ? undefined : oneAfterAnother(last, clip)
    if (isFree) row.push(clip)
    else if (both) row.splice(-1, 1, ...both)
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
    const { row, crowded } = inARow(clips, come)
    if (crowded.length === 0) return [{ ...track, clips: row }]
    const id = generateId(`track_${track.type}`)
    if (trackControls[track.id]) trackControls[id] = trackControls[track.id]!
    return [
      { ...track, id, clips: crowded },
      { ...track, clips: row },
    ]
  })
  const moves = movesBetween(allClips(left.tracks), allClips(tracks))
  return coverClips(soundsFollow(left, followMoves({ ...left, tracks, trackControls }, moves)))
}
