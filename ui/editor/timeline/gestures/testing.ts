// Drags on the timeline without a page.
import type { EditorHistory } from '@/common/editing'
import type { EditorContextValue } from '@/ui/editor/state'
import { timelineOperations } from '../operations'
import { findClip } from '../selection'
import { clipEdgeTimes, SnapHold } from '../snapping'
import { GESTURES } from '.'
import type { ClipDrag } from './drag'
import { movedOnFrames } from './frames'
import { moveGesture } from './move'
import type { DragMode } from './press'
import { stretchIn } from './source'

const ROW = 56
const PX_PER_SEC = 30

/** Takes hold of a clip as a press on it does. */
export function hold(history: EditorHistory, clipId: string, mode: DragMode) {
  // The history stands in for the whole editor context. The cast hides what it lacks, so a gesture
  // that reads more of the editor fails at run time and not in the type check.
  const editor = history as unknown as EditorContextValue
  const tracks = () => history.getState().tracks
  // The id has to belong to a clip on the tracks; otherwise this throws.
  const { clip, track } = findClip(tracks(), clipId)!
  const edits = history.beginGesture()
  // Collected once at the press, so the snap points do not follow later edits.
  const points = clipEdgeTimes(tracks(), new Set([clipId]))
  const holds = { lead: new SnapHold(), trail: new SnapHold() }
  const drag: ClipDrag = {
    editor,
    clip,
    track,
    dispatch: history.dispatch,
    restart: edits.restart,
    source: stretchIn(history.getState(), clip),
    pressed: { clientX: 0, clientY: 0 },
    pxPerSec: () => PX_PER_SEC,
    moved: (time, travel) => movedOnFrames(time, travel, history.getState().fps),
    // Looked up again on each call, because `clip` above stays as it was when pressed.
    latest: () => findClip(tracks(), clipId)?.clip,
    snap: (edge, time) => (history.getState().snapping ? holds[edge].snap(time, points, PX_PER_SEC) : null),
    show() {},
    shift() {},
    highlightTrack() {},
    // Restarting first keeps totals from adding up: going to 1 and then to 2 means a travel of 2,
    // not 3.
    anew: (edit) =>
      history.inOneStep(() => {
        edits.restart()
        edit()
      }),
  }
  const surroundings = {
    tracks,
    // Rows lie without gaps, so the third one spans 112 to 168.
    lanes: () => tracks().map((row, i) => ({ track: row, top: i * ROW, bottom: (i + 1) * ROW })),
    centreOf: () => (tracks().indexOf(track) + 0.5) * ROW,
    scrollTop: () => 0,
  }
  // Moving needs the operations and the lanes as well, so it is built here instead of being looked
  // up.
  const definition = mode === 'move' ? moveGesture(timelineOperations(editor), surroundings) : GESTURES[mode]
  const gesture = definition.start(drag)
  return {
    /** Seconds and rows since the press. */
    to: (travel: number, rows = 0) =>
      gesture.step(travel, { clientX: travel * PX_PER_SEC, clientY: rows * ROW }),
    // The order matters: what `finish` dispatches, such as a cleanup of overlaps, still has to
    // fall inside the gesture that `end` closes.
    release() {
      gesture.finish?.()
      gesture.leave?.()
      edits.end()
    },
  }
}
