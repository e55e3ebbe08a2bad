import { sourceRangeOf, type TimelineClip, type TrimMonitor } from '@/common/project'
import { findClip } from '../selection'
import type { ClipDrag } from './drag'
import { clipAfter, clipBefore } from './roll'
import { mediaOf } from './source'

/** Which cut a gesture moves, seen from the clip that was pressed. */
type MovedCut = 'start' | 'end'

/** Shows the last picture before the cut and the first one behind it. */
export function showCutFrames(drag: ClipDrag, cut: MovedCut) {
  const { media, fps, tracks } = drag.editor.getState()
  const found = findClip(tracks, drag.clip.id)
  if (!found) return
  const { clip, track } = found
  const [left, right] =
    cut === 'start' ? [clipBefore(track.clips, clip), clip] : [clip, clipAfter(track.clips, clip)]
  const of = (side: TimelineClip | undefined) => (side && mediaOf(media, side)) ?? null
  const payload: TrimMonitor = {
    mode: 'rolling',
    clipA: left ?? null,
    mediaA: of(left),
    timeA: left && Math.max(0, sourceRangeOf(left).out - 1 / (fps || 30)),
    clipB: right ?? null,
    mediaB: of(right),
    timeB: right && sourceRangeOf(right).in,
  }
  drag.dispatch({ type: 'SET_TRIM_MONITOR', payload })
}
