import { clipEnd, type EditorState, inTimeOrder, type TimelineClip, uncutId } from '@/common/project'

const ROUNDING = 1e-6

type Pair = readonly [TimelineClip, TimelineClip]

/** Clips that lie on the clip before them on their track. */
export const overlapsOn = (clips: readonly TimelineClip[]): Pair[] => {
  const found: Pair[] = []
  let last: TimelineClip | undefined
  for (const clip of inTimeOrder(clips as TimelineClip[])) {
    if (last && clip.start < clipEnd(last) - ROUNDING) found.push([last, clip])
    if (!last || clipEnd(clip) > clipEnd(last)) last = clip
  }
  return found
}

/** The pieces of two that lay on each other may do so too. */
export const keyOf = ([one, other]: Pair) => `${uncutId(one.id)} ${uncutId(other.id)}`

/** The first two clips that a change has laid onto each other. */
export function newOverlap(before: EditorState, after: EditorState): Pair | undefined {
  for (const track of after.tracks) {
    const old = before.tracks.find(({ id }) => id === track.id)
    if (old?.clips === track.clips) continue
    const pairs = overlapsOn(track.clips)
    if (pairs.length === 0) continue
    const known = new Set(overlapsOn(old?.clips ?? []).map(keyOf))
    const added = pairs.find((pair) => !known.has(keyOf(pair)))
    if (added) return added
  }
  return undefined
}
