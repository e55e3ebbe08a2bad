import { type PointerEvent, useRef } from 'react'
import { actionWith, type Gesture } from '@/common/editing'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { maskAtTime, type ShapeMask, type ShapeMaskTransform, shapeMaskOf } from '@/ui/render/masks'
import { CanvasDrawing, type CanvasView, listOf } from '../CanvasDrawing'
import { CORNERS, GripMark } from '../SelectionOverlay'
import { useDrawnBox } from '../useDrawnBox'
import { useEditDrag } from '../useEditDrag'
import { frameSpace } from './frameSpace'

/** The ready-made mask of the selected clip, while the inspector shows it. */
export function ShapeMaskTool({ clips, ...view }: CanvasView & { clips: readonly ActiveClip[] }) {
  const isActive = useEditorSelector((state) => state.maskEditingActive && state.toolMode === 'select')
  const selectedId = useEditorSelector((state) => state.selectedClipId)
  const clip = isActive ? clips.find(({ id }) => id === selectedId) : undefined
  const mask = clip && maskAtTime(shapeMaskOf(clip.props), clip.keyframes, clip.timelineClipTime)
  return clip && mask?.enabled && mask.type !== 'custom' ? (
    <ShapeMaskSurface key={clip.id} {...view} clip={clip} mask={mask} />
  ) : null
}

type Handle = 'drag' | 'resize' | 'rotate'

interface Drag {
  handle: Handle
  from: Point
  start: ShapeMaskTransform
  edit: Gesture
}

const rounded = (value: number, step: number) => Math.round(value / step) * step
const SNAP_DEGREES = 15

function ShapeMaskSurface({
  clip,
  mask,
  canvas,
  scale,
  pan,
}: CanvasView & { clip: ActiveClip; mask: ShapeMask }) {
  const { beginGesture, dispatch } = useEditor()
  const drawing = useRef<SVGSVGElement>(null)
  const { drag, ends } = useEditDrag<Drag>()
  const box = useDrawnBox(clip)
  if (!box || clip.locked) return null
  const space = frameSpace(box, canvas, scale)
  const { width, height } = canvas
  const placeOf = ({ x, y }: ShapeMaskTransform) => ({ x: (width / 2) * (1 + x), y: (height / 2) * (1 + y) })

  function press(event: PointerEvent, handle: Handle) {
    if (event.button !== 0) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    const from = space.at(drawing.current!, event)
    drag.current = { handle, from, start: mask.transform, edit: beginGesture('Maske') }
  }
  function transformAt({ handle, from, start }: Drag, to: Point, snaps: boolean): ShapeMaskTransform {
    const middle = placeOf(start)
    if (handle === 'drag') {
      const x = start.x + (to.x - from.x) / (width / 2)
      const y = start.y + (to.y - from.y) / (height / 2)
      return { ...start, x: rounded(x, 0.001), y: rounded(y, 0.001) }
    }
    if (handle === 'resize') {
      const away = (point: Point) => Math.hypot(point.x - middle.x, point.y - middle.y)
      const grown = (start.scale * away(to)) / (away(from) || 1)
      return { ...start, scale: Math.max(0.01, rounded(grown, 0.001)) }
    }
    const angle = (point: Point) => (Math.atan2(point.y - middle.y, point.x - middle.x) * 180) / Math.PI
    return {
      ...start,
      rotation: rounded(start.rotation + angle(to) - angle(from), snaps ? SNAP_DEGREES : 0.1),
    }
  }
  function move(event: PointerEvent) {
    if (!drag.current) return
    const transform = transformAt(drag.current, space.at(drawing.current!, event), event.shiftKey)
    const stored = shapeMaskOf(clip.props)
    dispatch(
      actionWith('UPDATE_CLIP_PROPS_BATCH', { clipId: clip.id, props: { mask: { ...stored, transform } } }),
    )
  }

  const { x, y } = placeOf(mask.transform)
  const place = new DOMMatrix().translate(x, y).rotate(mask.transform.rotation)
  /** From halves of the mask, as its corners count, to the canvas. */
  const seenAt = ([atX, atY]: readonly [x: number, y: number]) => {
    const half = mask.transform.scale / 2
    return space.toCanvas(place.transformPoint({ x: atX * half * width, y: atY * half * height }))
  }
  const [middle, top] = [seenAt([0, 0]), seenAt([0, -1])]
  const up = Math.atan2(top.x - middle.x, middle.y - top.y) * (180 / Math.PI)
  const stem = Math.hypot(top.x - middle.x, top.y - middle.y) * scale < 45 ? -30 : 30
  return (
    <CanvasDrawing ref={drawing} canvas={canvas} scale={scale} pan={pan} className="z-30">
      <g data-testid="shape-mask-tool" onPointerMove={move} {...ends}>
        <polygon
          points={listOf(CORNERS.map(({ at }) => seenAt(at)))}
          data-mask-handle="drag"
          className="pointer-events-auto cursor-move fill-transparent stroke-warning"
          strokeWidth={1.5}
          strokeDasharray="6 4"
          vectorEffect="non-scaling-stroke"
          onPointerDown={(event) => press(event, 'drag')}
        />
        <g transform={`translate(${top.x} ${top.y}) scale(${1 / scale}) rotate(${up})`}>
          <line y2={stem} className="stroke-warning/50" />
          <circle
            cy={stem}
            r={6}
            data-mask-handle="rotate"
            className="pointer-events-auto cursor-grab fill-surface-1 stroke-warning"
            strokeWidth={2}
            onPointerDown={(event) => press(event, 'rotate')}
          />
        </g>
        {CORNERS.map((grip) => (
          <GripMark
            key={grip.handle}
            grip={grip}
            place={seenAt(grip.at)}
            angle={up}
            unit={1 / scale}
            data-mask-handle="resize"
            className="fill-warning"
            onPointerDown={(event) => press(event, 'resize')}
          />
        ))}
      </g>
    </CanvasDrawing>
  )
}
