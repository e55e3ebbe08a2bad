import { isThroughEdit } from '@/common/editing'
import type { TimelineClip } from '@/common/project'

/** Neighbours that play on through their cut as if it were not there. */
export function throughEdits(clips: readonly TimelineClip[]): [TimelineClip, TimelineClip][] {
  const sorted = [...clips].sort((a, b) => a.start - b.start)
  return sorted.flatMap((right, i): [TimelineClip, TimelineClip][] => {
    const left = sorted[i - 1]
    return left?.mediaId && isThroughEdit(left, right) ? [[left, right]] : []
  })
}
