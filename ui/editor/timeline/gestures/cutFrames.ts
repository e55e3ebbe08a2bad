import { mediumOf, type TimelineClip, type TrimMonitor } from '@/common/project'
import { shownFrameTime } from '@/common/timeline'
import { findClip } from '../selection'
import type { ClipDrag } from './drag'
import { clipAfter, clipBefore } from './roll'

/** Which cut a gesture moves, seen from the clip that was pressed. */
type MovedCut = 'start' | 'end'

/** Shows the last picture before the cut and the first one behind it. */
export function showCutFrames(drag: ClipDrag, cut: MovedCut) {
  const { media, tracks } = drag.editor.getState()
  const found = findClip(tracks, drag.clip.id)
  if (!found) return
  const { clip, track } = found
  const [left, right] =
    cut === 'start' ? [clipBefore(track.clips, clip), clip] : [clip, clipAfter(track.clips, clip)]
  const of = (side: TimelineClip | undefined) => (side && mediumOf(side, media)) ?? null
  /** Also of a clip that plays its source along a curve or a remap. */
  const shownAt = (side: TimelineClip, time: number) => shownFrameTime(side, time, of(side))
  const payload: TrimMonitor = {
    mode: 'rolling',
    clipA: left ?? null,
    mediaA: of(left),
    timeA: left && shownAt(left, left.duration),
    clipB: right ?? null,
    mediaB: of(right),
    timeB: right && shownAt(right, 0),
  }
  drag.dispatch({ type: 'SET_TRIM_MONITOR', payload })
}
