import { isThroughEdit } from '@/common/editing'
import type { TimelineClip } from '@/common/project'

/** Neighbours that play on through their cut as if it were not there; only cuts that are seen are compared. */
export function throughEdits(
  clips: readonly TimelineClip[],
  isSeen: (time: number) => boolean = () => true,
): [TimelineClip, TimelineClip][] {
  const sorted = [...clips].sort((a, b) => a.start - b.start)
  return sorted.flatMap((right, i): [TimelineClip, TimelineClip][] => {
    const left = sorted[i - 1]
    return left?.mediaId && isSeen(right.start) && isThroughEdit(left, right) ? [[left, right]] : []
  })
}
