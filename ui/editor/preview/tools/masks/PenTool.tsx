/*
 * Collects the points of a new mask, in percent of the clip's frame, and adds the mask to the clip
 * once the outline is ended. In corner mode a press appends a point and dragging on pulls out its
 * handles; in freehand mode the moves gather a stroke, which fromHand turns into an outline on
 * release. Either way finish makes the mask, hands the tool back to select and opens the mask in
 * maskEditing for further work. Enter ends the outline too, and Escape drops it.
 */
import { type PointerEvent, useEffect, useRef } from 'react'
import type { EditorAction } from '@/common/editing'
import type { MaskVertex, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { useKept } from '@/ui/shell/store'
import { CanvasDrawing, type CanvasView } from '../CanvasDrawing'
import { useChosenClip } from '../handwork/HandTool'
import { useDrawnBox } from '../useDrawnBox'
import { isRemoving, isUndoing, useToolKeys } from '../useToolKeys'
import { editMask, maskEditing, newMask, setPoints } from './editing'
import { frameSpace } from './frameSpace'
import { fromHand } from './fromHand'
import { MaskOutline } from './MaskOutline'

/** Draws a new mask for the selected clip: presses set corners, drags bend them or are the outline. */
export function PenTool({ clips, ...view }: CanvasView & { clips: readonly ActiveClip[] }) {
  const isInHand = useEditorSelector((state) => state.toolMode === 'pen')
  const selectedId = useEditorSelector((state) => state.selectedClipId)
  const free = useChosenClip(clips, ({ toolMode }) => toolMode === 'pen')
  useEffect(() => {
    // Freehand holds only as long as the pen is in hand; laying it down goes back to setting
    // points.
    if (!isInHand) setPoints()
  }, [isInHand])
  if (!isInHand) return null
  if (free && !free.crossfadeUnderlay) return <PenSurface key={free.id} {...view} clip={free} />
  return (
    <p className="-translate-x-1/2 pointer-events-none absolute bottom-4 left-1/2 z-30 rounded bg-scrim px-3 py-1.5 text-xs">
      {!selectedId
        ? 'Wähle zuerst den Clip, der eine Maske bekommt.'
        : !free && clips.some(({ id }) => id === selectedId)
          ? 'Der ausgewählte Clip ist gesperrt.'
          : 'Der ausgewählte Clip ist hier nicht im Bild.'}
    </p>
  )
}

/** Screen pixels within which a press closes the outline. */
const CLOSING = 10
/**
 * Two presses on the last point within this time end the outline.
 */
const DOUBLE_PRESS_MS = 300

function PenSurface({ clip, canvas, scale, pan }: CanvasView & { clip: ActiveClip }) {
  const { apply } = useEditor()
  const drawing = useRef<SVGSVGElement>(null)
  const isDown = useRef(false)
  // Starts at minus infinity so that the first press never counts as a quick second one.
  const lastPress = useRef(Number.NEGATIVE_INFINITY)
  // The name carries the clip's id, so each clip has a draft of its own.
  const [vertices, setVertices] = useKept<MaskVertex[]>(`pen ${clip.id}`, [])
  const hand = useRef<Point[]>([])
  // The points as they were before the press, to go back to when a stroke is cancelled or turns
  // out to be a mere press.
  const before = useRef<MaskVertex[]>([])
  const box = useDrawnBox(clip)

  // The new mask and the change of tool go into one apply call under one label. The draft is
  // emptied first, or the pen would find it again on this clip.
  const leave = (made: EditorAction[] = []) => {
    setVertices([])
    apply([...made, { type: 'SET_TOOL_MODE', payload: { mode: 'select' } }], { label: 'Maske zeichnen' })
  }
  function finish(outline: MaskVertex[]) {
    // Fewer than three points enclose nothing, so the draft is dropped and the pen put away.
    if (outline.length < 3) return leave()
    const mask = newMask(clip, outline)
    leave([{ type: 'ADD_BEZIER_MASK', payload: { clipId: clip.id, mask } }])
    // Comes after the mask is added, so that the store names one the clip already has. It also
    // switches freehand off, since editMask starts from NOTHING.
    editMask(clip.id, mask.id)
  }
  useToolKeys((event) => {
    if (event.key === 'Enter') finish(vertices)
    else if (event.key === 'Escape') leave()
    else if (isRemoving(event) || isUndoing(event, vertices)) setVertices(vertices.slice(0, -1))
    else return false
    return true
  })

  if (!box) return null
  const space = frameSpace(box, canvas, scale)
  const percentAt = (event: PointerEvent) => space.inPercent(space.at(drawing.current!, event))

  /** In pixels of the screen. */
  const lengthOf = (x: number, y: number) => (scale / 100) * Math.hypot(x * canvas.width, y * canvas.height)

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    isDown.current = true
    before.current = vertices
    if (!maskEditing.get().isFreehand) return setCorner(event, vertices)
    hand.current = [percentAt(event)]
  }
  // Takes the corners as an argument because after a freehand press the current points may already
  // hold bits of the stroke.
  function setCorner(event: PointerEvent, corners: MaskVertex[]) {
    const at = percentAt(event)
    const isQuick = event.timeStamp - lastPress.current < DOUBLE_PRESS_MS
    lastPress.current = event.timeStamp
    // Measured on the screen, so closing feels the same at any zoom: 1 percent sideways on a
    // canvas 1920 wide at scale 0.5 is 9.6 pixels, just within CLOSING.
    const isAt = (vertex?: MaskVertex) => vertex && lengthOf(at.x - vertex.x, at.y - vertex.y) < CLOSING
    // The first press of a quick pair has already set the last point, so the second one ends the
    // outline without adding another.
    if ((corners.length > 2 && isAt(corners[0])) || (isQuick && isAt(corners.at(-1)))) return finish(corners)
    setVertices([...corners, { ...at, inX: 0, inY: 0, outX: 0, outY: 0 }])
  }
  function move(event: PointerEvent) {
    if (!isDown.current) return
    const at = percentAt(event)
    if (maskEditing.get().isFreehand) {
      hand.current.push(at)
      return setVertices((drawn) => [...drawn, { ...at }])
    }
    // Working on the latest points lets several moves between two renders build on each other.
    setVertices((drawn) => {
      const last = drawn.at(-1)
      if (!last) return drawn
      const [outX, outY] = [at.x - last.x, at.y - last.y]
      // Under 3 screen pixels the point stays as it is, so a shaky press still makes a corner.
      // Beyond that the handles mirror each other: from 50, 50 to 60, 45 gives out 10, -5 and in
      // -10, 5.
      const isStill = lengthOf(outX, outY) < 3
      return isStill ? drawn : drawn.with(-1, { ...last, outX, outY, inX: -outX, inY: -outY })
    })
  }
  function release(event: PointerEvent) {
    if (!isDown.current) return
    isDown.current = false
    if (!maskEditing.get().isFreehand) return
    const outline = fromHand(hand.current, canvas)
    // Who presses without drawing sets corners.
    if (outline.length < 3) setCorner(event, before.current)
    else finish(outline)
  }

  return (
    <div
      data-testid="pen-tool"
      className="absolute inset-0 z-30 cursor-crosshair touch-none"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        // A cancelled press leaves nothing behind, neither the corner it set nor the stroke drawn
        // so far.
        isDown.current = false
        setVertices(before.current)
      }}
    >
      <CanvasDrawing ref={drawing} canvas={canvas} scale={scale} pan={pan}>
        <MaskOutline
          vertices={space.seen(vertices)}
          scale={scale}
          selected={vertices.length - 1}
          isLocked
          isOpen
          showsHandles
        />
      </CanvasDrawing>
    </div>
  )
}
