/*
 * Turns presses on the picture into a selection or a gesture, and draws the frame, grips and
 * guides that go with it. A press looks up the uppermost clip under the pointer, then either
 * selects it or hands a clip to useTransformGesture. While a gesture has a live state, its matrix
 * and props are laid over the measured box, so that frame and grips follow it.
 */
import { type PointerEvent, useRef } from 'react'
import { heldClips } from '@/common/editing'
import type { EditorState } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { usePreviewScope } from '../panel/previewScope'
import { clipAt, croppedBox, isSeenAt } from './boxes'
import { CanvasDrawing } from './CanvasDrawing'
import { isCroppable } from './crop'
import type { HandToolProps } from './handwork/HandTool'
import { MotionPathOverlay } from './MotionPath'
import { boxInPart } from './partOfFrame'
import { SelectionFrame, SelectionGrips } from './SelectionOverlay'
import type { SnapLine } from './snapping'
import { useDrawnBox } from './useDrawnBox'
import { useTransformGesture } from './useTransformGesture'

const DOUBLE_PRESS_MS = 400
/** Screen pixels around the selected clip that still belong to it. */
const GRAB_MARGIN = 5

/** Other tools have the pointer then; those of the hand hide this one while they have a clip to work on. */
const isPutAway = (state: EditorState) =>
  ['text', 'pen'].includes(state.toolMode) ||
  Boolean(state.textEditingClipId || state.cropEditingClipId || state.hslQualifierPicking) ||
  Boolean(state.multiViewActive)

/** Selects clips by a press on the picture, and moves, scales and turns them there. */
export function TransformTool(props: HandToolProps) {
  // Returning null unmounts the surface, so its remembered last press is gone when the tool comes
  // back.
  return useEditorSelector(isPutAway) ? null : <TransformSurface {...props} />
}

function TransformSurface(props: HandToolProps) {
  const { clips, canvas, time, sceneAt, scale, pan } = props
  const { dispatch, getState } = useEditor()
  const { elements } = usePreviewScope()
  const selectedId = useEditorSelector((state) => state.selectedClipId)
  const lastPress = useRef<{ id?: string; at: number }>({ at: 0 })
  const selected = clips.find(({ id }) => id === selectedId)
  const whole = useDrawnBox(selected)
  // Falsy without a selected clip among those given or without a drawn box for it; then there is
  // no frame and no grip, and a press can only select or drag several clips.
  const measured = selected && whole && croppedBox(whole, selected)
  const { surface, frame, unit, toCanvas, live, begin, move, end } = useTransformGesture(props)

  // Reads the state at the moment of the press, not that of the last render.
  const isLocked = ({ id }: ActiveClip) => heldClips(getState().tracks).has(id)
  const select = (clip: ActiveClip | undefined) => {
    if (clip?.id !== selectedId) dispatch({ type: 'SELECT_CLIP', payload: clip?.id ?? null })
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    const point = toCanvas(event)
    const above = clipAt(point, clips, elements, canvas)
    const { id, at } = lastPress.current
    // Compares the uppermost clip, not the selected one. After a double press the time is set back
    // to 0, so of presses at 1000, 1300 and 1500 ms only the second counts as double: 1500 − 0 is
    // far above 400.
    const isDouble = id === above?.id && event.timeStamp - at < DOUBLE_PRESS_MS
    lastPress.current = { id: above?.id, at: isDouble ? 0 : event.timeStamp }
    const { selectedClipIds } = getState()
    // The margin is meant in screen pixels while the box is in canvas pixels: at a unit of 2 it
    // becomes 10.
    const isOnSelected = measured && isSeenAt(point, selected, measured, canvas, GRAB_MARGIN * unit)
    // The selected clip comes first, even where another lies on top of it. Only when it is
    // missing, locked or not under the pointer does the uppermost clip count.
    if (!selected || isLocked(selected) || !isOnSelected) {
      // Any of those that are chosen drags all of them.
      if (above && selectedClipIds.length > 1 && selectedClipIds.includes(above.id) && !isLocked(above))
        return begin(event, above, 'move', () => select(above))
      // A locked clip can still be selected, just not dragged; a press beside every clip clears
      // the selection.
      return select(above)
    }
    begin(event, selected, 'move', () => {
      // A clip that lies on the selected one can be picked, and still be dragged past.
      if (above && above.id !== selected.id) select(above)
      else if (isDouble && selected.type === 'text')
        dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId: selected.id } })
      else if (isDouble && isCroppable(selected))
        dispatch({ type: 'SET_CROP_EDITING_CLIP', payload: { clipId: selected.id } })
    })
  }

  // The live matrix stands on the left, so it acts after the box's own one, in canvas coordinates:
  // a shift of 10 to the right stays one to the right on a turned clip.
  const moved = measured && live ? { ...measured, matrix: live.live.multiply(measured.matrix) } : measured
  // Live props come last so that they win over the stored ones while a gesture runs.
  const box = moved && boxInPart(moved, { ...selected?.props, ...live?.props }, canvas)
  // Both edges are in screen pixels, and dividing by the scale gives canvas pixels. With the
  // surface at 100, the drawing at 40 and a scale of 0.5, the visible part starts at 120. Before
  // the first mount there is nothing to measure, hence 0.
  const top = frame.current
    ? (surface.current!.getBoundingClientRect().top - frame.current.getBoundingClientRect().top) / scale
    : 0
  const view = { canvas, scale, pan }
  const selection = selected && box && { box, unit, isText: selected.type === 'text' }
  return (
    <div
      ref={surface}
      data-testid="transform-tool"
      // A message below it may have a button.
      className="absolute inset-0 touch-none group-has-[[data-hand-tool]]/view:invisible group-has-[[role=alert]]/view:pointer-events-none"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={() => end(true)}
      onPointerCancel={() => end(false)}
    >
      <CanvasDrawing {...view} ref={frame}>
        {selection && <SelectionFrame {...selection} />}
      </CanvasDrawing>
      {/* Above the buttons that the monitor shows over the picture. */}
      <CanvasDrawing {...view} className="z-30">
        {selected && <MotionPathOverlay clip={selected} {...{ clips, time, sceneAt, unit }} />}
        {selection && (
          <SelectionGrips
            {...selection}
            top={top}
            onGrip={(handle, event) => {
              if (event.button !== 0 || isLocked(selected)) return
              // Without this the press would rise to the surface and begin a move instead of the
              // grip's own gesture.
              event.stopPropagation()
              begin(event, selected, handle)
            }}
          />
        )}
        {live?.lines?.map((line, index) => (
          <Guide key={index} {...line} unit={unit} />
        ))}
      </CanvasDrawing>
    </div>
  )
}

const Guide = ({ isOfClip, unit, ...line }: SnapLine & { unit: number }) => (
  <line
    {...line}
    className={isOfClip ? 'stroke-warning' : 'stroke-accent'}
    strokeWidth={unit}
    strokeDasharray={isOfClip ? `${4 * unit} ${3 * unit}` : undefined}
  />
)
