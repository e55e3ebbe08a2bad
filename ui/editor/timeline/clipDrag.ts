/*
 * Runs a gesture on a clip from the press to the release or Escape. startClipDrag collects the
 * snap points at the press, hands the chosen gesture a ClipDrag with all it may use, and lets
 * followPointer drive it. The gesture and its transaction begin with the first move, so a press
 * without one stays a click. While dragging, clips and lanes are marked directly in the page;
 * leave takes those marks away before the transaction ends or is rolled back.
 */
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { onFrame } from '@/common/time'
import type { DragPoint } from './edgeScroll'
import { GESTURES } from './gestures'
import { crossfadesOnDrop } from './gestures/crossfade'
import { showCutFrames } from './gestures/cutFrames'
import { type ClipDrag, type ClipGesture, type GestureDefinition, NO_DRAG_VIEW } from './gestures/drag'
import { movedOnFrames } from './gestures/frames'
import { lanesOnScreen } from './gestures/lanes'
import { moveGesture } from './gestures/move'
import type { DragMode } from './gestures/press'
import { stretchIn } from './gestures/source'
import { followPointer } from './pointerDrag'
import { findClip } from './selection'
import { clipEdgeTimes, SnapHold } from './snapping'
import { clipElement, clipElements, type Stage } from './stage'
import { EditTransaction } from './transaction'

/**
 * Moving needs to know where lanes and clips lie on screen, so its gesture is built for the stage;
 * the other modes come ready from the table.
 */
function definitionOf(stage: Stage, mode: DragMode): GestureDefinition {
  if (mode !== 'move') return GESTURES[mode]
  return moveGesture(stage.operations, {
    tracks: stage.tracks,
    // A function, so that the lanes are measured when asked for and not once at the press: the
    // area can scroll during a move.
    lanes: () => lanesOnScreen(stage.area, stage.tracks()),
    // In screen pixels; a clip that isn't drawn counts as 0.
    centreOf(clip) {
      const box = clipElement(stage, clip)?.getBoundingClientRect()
      return box ? (box.top + box.bottom) / 2 : 0
    },
    scrollTop: () => stage.area?.scrollTop ?? 0,
  })
}

/**
 * Times in seconds that an edge may snap to: the playhead, the beginning, the edges of clips that
 * stay, and the markers. At 30 fps half a frame is about 0.0167 s, so a playhead at 2.01 beside an
 * edge at 2.017 counts as 2.017, while one at 2.05 goes to its frame.
 */
export function snapPoints(stage: Stage, clip: TimelineClip, mode: DragMode): number[] {
  const { selectedClipIds, markers, fps } = stage.editor.getState()
  // The edges of what moves are left out, or a clip would snap to the place it is leaving. A trim
  // moves just the pressed clip, even within a larger selection.
  const moving = mode === 'move' && selectedClipIds.includes(clip.id) ? selectedClipIds : [clip.id]
  const edges = clipEdgeTimes(stage.tracks(), new Set(moving))
  // On a cut between two pictures the cut is meant: a frame beside it, the clip below would flash.
  const place = (time: number) =>
    edges.find((edge) => Math.abs(edge - time) < 0.5 / fps) ?? onFrame(time, fps)
  return [place(stage.editor.playhead.getTime()), 0, ...edges, ...markers.map(({ time }) => place(time))]
}

/** Moves drawn clips by styles alone, so that following the pointer renders nothing. */
function clipShifter(stage: Stage) {
  // Elements that carry a shift, kept to avoid searching the page at each move. One that has left
  // the page is looked up again, as its clip may have been drawn anew.
  const lifted = new Map<string, HTMLElement>()
  return {
    shift(clipIds: readonly string[], x: number, y: number) {
      // Looked up at most once in a call, and not at all while the known elements are still in the
      // page.
      let drawn: ReadonlyMap<string, HTMLElement> | undefined
      for (const id of clipIds) {
        let element = lifted.get(id)
        if (!element?.isConnected) {
          // Most of many clips lie out of sight.
          drawn ??= clipElements(stage)
          element = drawn.get(id)
          if (!element) continue
          lifted.set(id, element)
          element.dataset.lifted = ''
        }
        element.style.transform = x || y ? `translate(${x}px, ${y}px)` : ''
      }
    },
    // Without this the clips would stay shifted on top of their new places.
    drop() {
      for (const element of lifted.values()) {
        element.style.transform = ''
        delete element.dataset.lifted
      }
    },
  }
}

function laneHighlighter(stage: Stage) {
  let lane: HTMLElement | null = null
  return (trackId: string | null) => {
    // Called at each move, so it stops early when the lane is the same.
    if (lane?.dataset.trackId === trackId) return
    if (lane) delete lane.dataset.target
    lane = trackId
      ? (stage.area?.querySelector<HTMLElement>(`[data-track-id="${CSS.escape(trackId)}"]`) ?? null)
      : null
    if (lane) lane.dataset.target = ''
  }
}

interface PressedClip {
  clip: TimelineClip
  track: TimelineTrack
  mode: DragMode
  /** Called when the pointer is released without having moved the clip. */
  onClick(): void
}

/** One gesture on a clip, from the press to the release: one undo step, or none after Escape. */
export function startClipDrag(
  stage: Stage,
  event: PointerEvent,
  { clip, track, mode, onClick }: PressedClip,
) {
  const { editor } = stage
  const definition = definitionOf(stage, mode)
  const transaction = new EditTransaction(editor)
  const pressed: DragPoint = { clientX: event.clientX, clientY: event.clientY }
  // The fixed origin: gestures get the whole way since the press, not the way since the last move.
  // Pressed at 4 s and now at 5.5 s gives 1.5.
  const pressedTime = stage.timeAt(event.clientX)
  const points = snapPoints(stage, clip, mode)
  // One for each end of what is dragged, so that the hold of one end doesn't disturb the other.
  const holds = { lead: new SnapHold(), trail: new SnapHold() }
  const shifter = clipShifter(stage)
  const highlightTrack = laneHighlighter(stage)
  // Stays null until the pointer moves; end and leave tell a click from a drag by it.
  let gesture: ClipGesture | null = null

  const drag: ClipDrag = {
    editor,
    clip,
    track,
    source: stretchIn(editor.getState(), clip),
    pressed,
    // Read at each call, since the zoom can change during the gesture.
    pxPerSec: () => editor.zoom.pxPerSec,
    dispatch: editor.dispatch,
    moved: (time, travel) => movedOnFrames(time, travel, editor.getState().fps),
    latest: () => findClip(stage.tracks(), clip.id)?.clip,
    snap(edge, time) {
      if (editor.getState().snapping) return holds[edge].snap(time, points, editor.zoom.pxPerSec)
      // A hold from before must not come back when snapping is switched on again.
      holds[edge].release()
      return null
    },
    show: (view) => stage.dragView.set((current) => ({ ...current, ...view })),
    shift: shifter.shift,
    highlightTrack,
    restart: () => transaction.restart(),
    anew: (edit) =>
      editor.inOneStep(() => {
        transaction.restart()
        edit()
      }),
  }

  // Runs after a click too, when no gesture has begun, so it must cope with null.
  const leave = () => {
    gesture?.leave?.()
    if (gesture && definition.cut) editor.dispatch({ type: 'CLEAR_TRIM_MONITOR' })
    shifter.drop()
    highlightTrack(null)
    stage.dragView.set(NO_DRAG_VIEW)
  }

  followPointer(event, {
    scrolls: { area: stage.area, axis: mode === 'move' ? 'both' : 'x' },
    move(point) {
      if (!gesture) {
        stage.hover.set(null)
        transaction.begin()
        gesture = definition.start(drag)
      }
      gesture.step(stage.timeAt(point.clientX) - pressedTime, point)
      if (definition.cut) showCutFrames(drag, definition.cut)
    },
    // The order counts: finish makes the last edits, the crossfades look at the result, and the
    // transaction ends last so that both belong to one undo step.
    end() {
      if (gesture) gesture.finish?.()
      else onClick()
      // Only choosing a sound changes nothing.
      if (gesture && mode === 'move') addCrossfades(stage, transaction, clip, track)
      leave()
      transaction.end()
    },
    cancel() {
      leave()
      transaction.rollBack()
    },
  })
}

/** A sound let go beside another one on its track fades into it, unless it lay there already. */
function addCrossfades(stage: Stage, transaction: EditTransaction, clip: TimelineClip, from: TimelineTrack) {
  // Looked up anew because the clip has moved since the press, while "from" is still the track as
  // it was then; comparing the two shows which neighbours are new. A sound that changed its track
  // gets no fades.
  const dropped = findClip(stage.tracks(), clip.id)
  if (dropped?.track.type !== 'audio' || dropped.track.id !== from.id) return
  const fades = crossfadesOnDrop(dropped.clip, dropped.track.clips, from.clips)
  if (!fades.length) return
  transaction.begin()
  for (const fade of fades) stage.editor.dispatch(fade)
}
