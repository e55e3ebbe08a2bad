import { thousandths } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { withEnd, withStart } from '../ops/edges'
import { sourceWaysOf } from '../ops/limits'
import type { EditorAction } from '../reducer/table'

/** Gives a clip another place and length; nothing else on its track moves. */
export function placeClipAt(clip: TimelineClip): EditorAction {
  const range = sourceRangeOf(clip)
  return {
    type: 'TRIM_CLIP_FULL',
    payload: {
      clipId: clip.id,
      newStart: thousandths(clip.start),
      newDuration: thousandths(clip.duration),
      newInPoint: thousandths(range.in),
      newOutPoint: thousandths(range.out),
    },
  }
}

export const grownAtEnd = (clip: TimelineClip, by: number) => withEnd(clip, clip.duration + by)

/** What its source lacks before the beginning, the clip gets at its end. */
export function grownAtStart(clip: TimelineClip, by: number): TimelineClip {
  const { out } = sourceRangeOf(clip)
  const missing = Math.max(0, -sourceWaysOf(clip).toSource(-by))
  const grown = withStart(clip, clip.start - by)
  return missing > 0 ? { ...grown, inPoint: 0, outPoint: out + missing } : grown
}
