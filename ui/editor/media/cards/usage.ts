/*
 * Counts the clips that use each medium across the whole project. Each track list is counted once
 * and remembered, and the sums are built from those partial counts.
 */
import type { EditorState, TimelineTrack } from '@/common/project'

type Counts = ReadonlyMap<string, number>

/**
 * Keyed by the identity of the array, so a track list must be replaced on a change; one altered in
 * place would keep its old count.
 */
const counted = new WeakMap<readonly TimelineTrack[], Counts>()

function countIn(tracks: readonly TimelineTrack[]): Counts {
  const known = counted.get(tracks)
  if (known) return known
  const counts = new Map<string, number>()
  for (const { clips } of tracks)
    for (const { mediaId } of clips) if (mediaId) counts.set(mediaId, (counts.get(mediaId) ?? 0) + 1)
  counted.set(tracks, counts)
  return counts
}

let last: { key: readonly (readonly TimelineTrack[])[]; sum: Counts } | null = null

/** How many clips use each medium, over all compositions; the same map while that stays so. */
export function mediaUsageCounts({ tracks, compositions, activeCompositionId }: EditorState): Counts {
  // The active composition's stored tracks are left out, as the top-level `tracks` are counted for
  // it.
  const key = [
    tracks,
    ...compositions.filter(({ id }) => id !== activeCompositionId).map((comp) => comp.tracks),
  ]
  if (last && last.key.length === key.length && last.key.every((entry, index) => entry === key[index]))
    return last.sum
  const sum = new Map<string, number>()
  for (const list of key) for (const [id, count] of countIn(list)) sum.set(id, (sum.get(id) ?? 0) + count)
  // Moving a clip makes a new track list but the same counts. The old map is then handed out
  // again, so that a comparison by identity sees no change.
  const isSame = last?.sum.size === sum.size && [...sum].every(([id, count]) => last!.sum.get(id) === count)
  last = { key, sum: isSame ? last!.sum : sum }
  return last.sum
}
