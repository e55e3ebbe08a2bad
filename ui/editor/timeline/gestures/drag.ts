import type { EditorAction } from '@/common/editing'
import type { Keyframe, TimelineClip, TimelineTrack } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import type { DragPoint } from '../edgeScroll'
import type { SourceStretch } from './source'

export interface DragTooltip {
  x: number
  y: number
  text: string
  /** A second line for the limits of the gesture. */
  detail?: string
  blocked?: boolean
}

/** The stretch of a track that a dropped clip would take. */
export interface Landing {
  trackId: string
  start: number
  duration: number
}

/** What the panel draws over the tracks while a clip is dragged. */
export interface DragView {
  /** Null while the clip would stay where it is drawn. */
  landing: Landing | null
  snapTime: number | null
  /** Screen position of the line where a new track would go. */
  insertY: number | null
  tooltip: DragTooltip | null
}

export const NO_DRAG_VIEW: DragView = { landing: null, snapTime: null, insertY: null, tooltip: null }

/** A clip as it was pressed, and what its gesture may use. */
export interface ClipDrag {
  editor: EditorContextValue
  clip: TimelineClip
  track: TimelineTrack
  source: SourceStretch
  pressed: DragPoint
  pxPerSec(): number
  dispatch(action: EditorAction): void
  /** Where a time of the timeline has come by the pointer's way: on a frame, and where it was for none. */
  moved(time: number, travel: number): number
  /** The clip as the last step left it. */
  latest(): TimelineClip | undefined
  /** The snap point that holds this time, if any. Both ends of a clip hold on their own. */
  snap(edge: 'lead' | 'trail', time: number): number | null
  show(view: Partial<DragView>): void
  /** Shifts the drawn clips without an edit. */
  shift(clipIds: readonly string[], x: number, y: number): void
  /** Marks the track where the clip would land. */
  highlightTrack(trackId: string | null): void
  /** Takes back what this gesture did so far and goes on. */
  restart(): void
  /**
   * Edits in place of what this gesture did so far. An edit may push or cut others, which would not come back when
   * the hand does.
   */
  anew(edit: () => void): void
}

export interface ClipGesture {
  /** `travel` is the pointer's way since the press in timeline seconds. */
  step(travel: number, point: DragPoint): void
  /** Still inside the gesture's undo step. */
  finish?(): void
  /** Clean-up on release and on Escape. */
  leave?(): void
}

export interface GestureDefinition {
  /** The cut that it moves; the monitor shows the pictures there. */
  cut?: 'start' | 'end'
  start(drag: ClipDrag): ClipGesture
}

/** Which point of a line is held: others may set points before it meanwhile. */
export function heldIndex(points: readonly Keyframe<unknown>[], held: Keyframe<unknown>, index: number) {
  const now = points.findIndex(({ time, value }) => time === held.time && value === held.value)
  return now < 0 ? index : now
}

export const tooltipAt = ({ clientX, clientY }: DragPoint) => ({ x: clientX, y: clientY - 30 })
