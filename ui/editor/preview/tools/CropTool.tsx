/*
 * Lets the user crop the clip under edit by its grips, or move it, on a surface over the preview.
 * A press on a grip, on the frame or beside it decides which gesture runs, and the surface then
 * takes the moves and the release for all of them. Grips change only a local draft until the
 * release writes it to the clips, while a drag of the hidden part updates the clip as it goes.
 * Places are turned into the clip's own directions first, so that rotation and mirroring don't
 * matter.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { filterValues } from '@/common/basics'
import { actionWith, type Gesture as EditGesture } from '@/common/editing'
import { cropOf, type Insets } from '@/common/geometry'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { meantWith } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { type DrawnBox, fromCanvas, onCanvas } from './boxes'
import { CanvasDrawing, listOf } from './CanvasDrawing'
import { type CropHandle, cropProps, croppedBy, isCroppable } from './crop'
import type { HandToolProps } from './handwork/HandTool'
import { draggedPart, hasHiddenPart } from './partDrag'
import { CORNERS, EDGES, GripMark } from './SelectionOverlay'
import { useDrawnBox } from './useDrawnBox'
import { useToolKeys } from './useToolKeys'
import { useTransformGesture } from './useTransformGesture'

export function CropTool(props: HandToolProps) {
  const { dispatch } = useEditor()
  const editedId = useEditorSelector((state) => state.cropEditingClipId)
  const isSelected = useEditorSelector((state) => state.selectedClipId === editedId)
  const clip = editedId ? props.clips.find(({ id }) => id === editedId) : undefined
  // Cropping is over once the clip is deselected, no longer among the given clips or not
  // croppable. The surface disappears in that same render, while the state is cleared in an
  // effect, because a render must not dispatch.
  const isOver = Boolean(editedId && !(isSelected && clip && isCroppable(clip)))
  useEffect(() => {
    if (isOver) dispatch({ type: 'CLEAR_CROP_EDITING_CLIP' })
  }, [isOver, dispatch])
  // The key gives another clip a fresh surface, so no draft or half-done gesture carries over to
  // it.
  return clip && !isOver ? <CropSurface key={clip.id} {...props} clip={clip} /> : null
}

interface CropGesture {
  handle: CropHandle
  from: Point
  /**
   * Percentages at the press. Each move counts from these and not from the last draft, so steps
   * don't add up.
   */
  start: Insets
  /** The crop at the last move, which may not be drawn yet. */
  crop?: Insets
}

/** Another part of a picture that fills the frame is drawn into it. */
interface PartGesture {
  clip: ActiveClip
  from: Point
  /**
   * Missing until the pointer has moved far enough, so a mere press begins no edit.
   */
  edit?: EditGesture
}

const DOUBLE_PRESS_MS = 400

function CropSurface(props: HandToolProps & { clip: ActiveClip }) {
  const { clip, canvas, scale, pan } = props
  const { apply, beginGesture, dispatch, getState } = useEditor()
  const gesture = useRef<CropGesture | null>(null)
  const partGesture = useRef<PartGesture | null>(null)
  // Lies infinitely far back, so the first press can't count as the second of a pair.
  const lastPress = useRef(Number.NEGATIVE_INFINITY)
  // Null means that the clip's own crop is shown.
  const [draft, setDraft] = useState<Insets | null>(null)
  const measured = useDrawnBox(clip)
  const { surface, frame, unit, toCanvas, ...shift } = useTransformGesture(props)
  const leave = () => dispatch({ type: 'CLEAR_CROP_EDITING_CLIP' })

  useToolKeys(({ key, target }) => {
    // Enter presses the button that has the focus, as the one that began the cropping; Escape means the cropping.
    const isPressing = target instanceof Element && target.closest('button')
    if (key !== 'Escape' && (key !== 'Enter' || isPressing)) return false
    leave()
    return true
  })

  // While the clip is being moved, the live matrix goes in front of the measured one, so the frame
  // follows the drag.
  const box =
    measured && shift.live ? { ...measured, matrix: shift.live.live.multiply(measured.matrix) } : measured
  const crop = draft ?? cropOf(clip.props ?? {})

  function grip(handle: CropHandle, event: PointerEvent) {
    if (event.button !== 0) return
    // Otherwise the press would reach the surface, which ends the cropping.
    event.stopPropagation()
    surface.current!.setPointerCapture(event.pointerId)
    gesture.current = { handle, from: toCanvas(event), start: crop }
  }
  /** In the clip's own directions, however it is turned or mirrored. */
  function ownWay(drawn: DrawnBox, start: Point, event: PointerEvent): Point {
    // Both ends go through the box's matrix before they are subtracted. If either can't be
    // converted, the way is zero and nothing jumps.
    const [from, to] = [fromCanvas(drawn, start), fromCanvas(drawn, toCanvas(event))]
    return from && to ? { x: to.x - from.x, y: to.y - from.y } : { x: 0, y: 0 }
  }
  function movePart(current: PartGesture, event: PointerEvent) {
    const way = box && ownWay(box, current.from, event)
    // The threshold counts only before the edit has begun; afterwards the picture can also be
    // dragged back to where it started.
    if (!way || (!current.edit && Math.hypot(way.x, way.y) < 2 * unit)) return
    current.edit ??= beginGesture()
    // A press soon after a drag is no second one.
    lastPress.current = Number.NEGATIVE_INFINITY
    // Starts from the clip as it was at the press, since the way is measured from there as well.
    const props = draggedPart(current.clip, way, canvas)
    dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props } })
  }
  function move(event: PointerEvent) {
    if (partGesture.current) return movePart(partGesture.current, event)
    const current = gesture.current
    if (!current || !box) return shift.move(event)
    const { x, y } = ownWay(box, current.from, event)
    // In percent of the box, like the crop: 50 pixels on a box 200 wide are 25.
    const way = { x: (x / box.width) * 100, y: (y / box.height) * 100 }
    // A press without a move leaves no crop to apply. Once there is one, a return to the start has
    // to be drawn too.
    if (!current.crop && !way.x && !way.y) return
    current.crop = croppedBy(current.start, current.handle, way)
    setDraft(current.crop)
  }
  function end(isKept: boolean) {
    const part = partGesture.current
    partGesture.current = null
    if (part) return isKept ? part.edit?.end() : part.edit?.cancel()
    const current = gesture.current
    if (!current) return shift.end(isKept)
    gesture.current = null
    setDraft(null)
    // The drag has written nothing to the clip, so giving it up takes no more than dropping the
    // draft.
    if (!isKept || !current.crop) return
    const was = cropProps(current.start)
    // What is chosen with it keeps its other sides.
    const props = filterValues(cropProps(current.crop), (value, side) => value !== was[side])
    apply(
      meantWith(getState(), clip, isCroppable).map(({ id: clipId }) =>
        actionWith('UPDATE_CLIP_PROPS_BATCH', { clipId, props }),
      ),
    )
  }
  function press(event: PointerEvent) {
    if (event.button !== 0) return
    event.stopPropagation()
    // Presses at 1000 and 1300 ms are a pair, at 1000 and 1400 no longer. This is asked before the
    // lock, so a double press leaves a locked clip too.
    const isDouble = event.timeStamp - lastPress.current < DOUBLE_PRESS_MS
    lastPress.current = event.timeStamp
    if (isDouble) leave()
    else if (clip.locked) return
    else if (hasHiddenPart(clip, canvas)) {
      surface.current!.setPointerCapture(event.pointerId)
      partGesture.current = { clip, from: toCanvas(event) }
    } else shift.begin(event, clip, 'move')
  }

  return (
    <div
      ref={surface}
      data-testid="crop-tool"
      className="absolute inset-0 z-30 touch-none"
      onPointerDown={(event) => event.button === 0 && leave()}
      onPointerMove={move}
      onPointerUp={() => end(true)}
      onPointerCancel={() => end(false)}
    >
      <CanvasDrawing ref={frame} canvas={canvas} scale={scale} pan={pan}>
        {box && <CropFrame box={box} crop={crop} unit={unit} onPress={press} onGrip={grip} />}
      </CanvasDrawing>
    </div>
  )
}

interface CropFrameProps {
  box: DrawnBox
  crop: Insets
  unit: number
  onPress: (event: PointerEvent) => void
  onGrip: (handle: CropHandle, event: PointerEvent) => void
}

function CropFrame({ box, crop: [top, right, bottom, left], unit, onPress, onGrip }: CropFrameProps) {
  /** From shares of the picture to the canvas. */
  const at = (x: number, y: number) => onCanvas(box, (x - 0.5) * box.width, (y - 0.5) * box.height)
  // Pairs that follow the first one after M are read as lines to them, so two places make a stroke
  // and four a closed outline.
  const line = (...places: [x: number, y: number][]) => `M${listOf(places.map(([x, y]) => at(x, y)))}`
  // The edges as shares of the picture: 20 percent off the left and 10 off the right give 0.2 and
  // 0.9.
  const [x0, y0, x1, y1] = [left / 100, top / 100, 1 - right / 100, 1 - bottom / 100]
  const outline = (x0: number, y0: number, x1: number, y1: number) =>
    `${line([x0, y0], [x1, y0], [x1, y1], [x0, y1])}z`
  // Shares of the cropped part become shares of the picture: with edges at 0.2 and 0.8, a third
  // lies at 0.4. Grips use it too, so one at -1 sits on the first edge, at 0 halfway and at 1 on
  // the second.
  const across = (share: number) => x0 + share * (x1 - x0)
  const down = (share: number) => y0 + share * (y1 - y0)
  const thirds = [1 / 3, 2 / 3].map(
    (third) => line([across(third), y0], [across(third), y1]) + line([x0, down(third)], [x1, down(third)]),
  )
  // The direction of the picture's x axis on the canvas, from which the grips get their angle: a =
  // 0 and b = 1 give 90 degrees.
  const { a, b } = box.matrix
  return (
    <>
      {/* A press on what is cut away reaches the surface, which ends the cropping. */}
      <path d={outline(0, 0, 1, 1) + outline(x0, y0, x1, y1)} fillRule="evenodd" className="fill-scrim" />
      <path
        data-crop-frame
        d={outline(x0, y0, x1, y1)}
        className="pointer-events-auto cursor-move fill-transparent stroke-text"
        strokeWidth={1.5 * unit}
        onPointerDown={onPress}
      />
      <path d={thirds.join('')} className="fill-none stroke-text/25" strokeWidth={unit} />
      {[...EDGES, ...CORNERS].map((grip) => (
        <GripMark
          key={grip.handle}
          {...{ grip, unit }}
          place={at(across((grip.at[0] + 1) / 2), down((grip.at[1] + 1) / 2))}
          angle={(Math.atan2(b, a) * 180) / Math.PI}
          data-crop-handle={grip.handle}
          className="fill-text"
          onPointerDown={(event) => onGrip(grip.handle, event)}
        />
      ))}
    </>
  )
}
