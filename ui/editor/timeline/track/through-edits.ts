import { clipEnd, type TimelineClip } from '@/common/project'
import { sourceStretch } from '../gestures/source'

const TOLERANCE = 0.02

/** Neighbours that play on through their cut as if it were not there. */
export function throughEdits(clips: readonly TimelineClip[]): [TimelineClip, TimelineClip][] {
  const sorted = [...clips].sort((a, b) => a.start - b.start)
  return sorted.flatMap((right, i): [TimelineClip, TimelineClip][] => {
    const left = sorted[i - 1]
    if (!left?.mediaId || left.mediaId !== right.mediaId) return []
    if (Math.abs(clipEnd(left) - right.start) > TOLERANCE) return []
    const sourceEnd = left.outPoint ?? sourceStretch(left).out
    return Math.abs(sourceEnd - (right.inPoint ?? right.sourceIn ?? 0)) <= TOLERANCE ? [[left, right]] : []
  })
}
