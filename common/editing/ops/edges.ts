import type { TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { withEdges } from './cut'
import { sourceWaysOf } from './limits'

export const withEnd = (clip: TimelineClip, duration: number): TimelineClip =>
  withEdges(clip, 0, duration, {
    in: sourceRangeOf(clip).in,
    out: sourceWaysOf(clip).toSource(duration),
  })

/** The clip with another beginning and the same end. */
export function withStart(clip: TimelineClip, start: number): TimelineClip {
  const by = start - clip.start
  const source = { in: Math.max(0, sourceWaysOf(clip).toSource(by)), out: sourceRangeOf(clip).out }
  return { ...withEdges(clip, by, clip.duration, source), start }
}

/** The clip elsewhere. Nothing is seen or heard before the film: what would be is cut off, and the rest stays in step. */
export function startingAt(clip: TimelineClip, start: number): TimelineClip {
  const moved = { ...clip, start }
  if (start >= 0) return moved
  return start + clip.duration > 0 ? withStart(moved, 0) : { ...clip, start: 0 }
}
