import { isThroughEdit } from '@/common/editing'
import { inTimeOrder, type TimelineClip } from '@/common/project'

/** Neighbours that play on through their cut as if it were not there; only cuts that are seen are compared. */
export function throughEdits(clips: TimelineClip[], isSeen: (time: number) => boolean = () => true) {
  const sorted = inTimeOrder(clips)
  return sorted.flatMap((right, i): [TimelineClip, TimelineClip][] => {
    const left = sorted[i - 1]
    return left?.mediaId && isSeen(right.start) && isThroughEdit(left, right) ? [[left, right]] : []
  })
}
