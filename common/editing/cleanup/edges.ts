import type { TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { sourceWaysOf } from '../ops/limits'
import { withEnd, withStart } from '../ops/trim'
import type { EditorAction } from '../reducer/table'

const rounded = (seconds: number) => Math.round(seconds * 1000) / 1000

/** Gives a clip another place and length; nothing else on its track moves. */
export function placeClipAt(clip: TimelineClip): EditorAction {
  const range = sourceRangeOf(clip)
  return {
    type: 'TRIM_CLIP_FULL',
    payload: {
      clipId: clip.id,
      newStart: rounded(clip.start),
      newDuration: rounded(clip.duration),
      newInPoint: rounded(range.in),
      newOutPoint: rounded(range.out),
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
