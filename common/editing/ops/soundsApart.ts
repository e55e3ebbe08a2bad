import {
  clipEnd,
  type EditorState,
  isSoundTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { findClip, updateTrack, withoutEntry } from './find'
import { isHeld } from './locks'
import { keyOf, overlapsOn } from './overlaps'
import { insertClip } from './place'
import { withFreeSoundTrack } from './sound'

/** Of two clips that came to lie on each other, the sound that only followed its picture there. */
function followerOf(
  before: EditorState,
  after: EditorState,
  track: TimelineTrack,
  pair: readonly TimelineClip[],
): TimelineClip | undefined {
  const isLed = (clip: TimelineClip) =>
    !isHeld(track, clip) && after.linkedPairs.some(({ audioClipId }) => audioClipId === clip.id)
  const led = pair.filter(isLed)
  const hasCome = (clip: TimelineClip) => {
    const was = findClip(before.tracks, clip.id)?.clip
    return was?.start !== clip.start || clipEnd(was) !== clipEnd(clip)
  }
  return led.findLast(hasCome) ?? led.at(-1)
}

/**
 * Sounds go where their pictures go, and may come to lie on others there. Hidden below them nobody would find them
 * again, and pushed aside they would not fit their pictures: they change to a track that sounds alike and is free.
 */
export function soundsApart(before: EditorState, after: EditorState): EditorState {
  if (!after.linkedPairs.length) return after
  const known = new Map(before.tracks.map((track) => [track.id, track]))
  let next = after
  for (const changed of after.tracks) {
    const { id, clips } = changed
    const old = known.get(id)?.clips ?? []
    if (old === clips || !isSoundTrack(changed)) continue
    const alike = new Set(overlapsOn(old).map(keyOf))
    for (let track = next.tracks.find((now) => now.id === id); track && isSoundTrack(track); ) {
      const home: TimelineTrack = track
      const follower = overlapsOn(home.clips)
        .filter((pair) => !alike.has(keyOf(pair)))
        .map((pair) => followerOf(before, next, home, pair))
        .find((clip) => clip !== undefined)
      if (!follower) break
      const opened = withFreeSoundTrack(next, follower, home)
      next = updateTrack(opened.state, opened.trackId, (free) => insertClip(free, follower))
      next = updateTrack(next, id, (left) => withoutEntry(left, 'clips', follower.id))
      track = next.tracks.find((now) => now.id === id)
    }
  }
  return next
}
