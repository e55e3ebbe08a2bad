import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import type { EditorState, Point, TimelineTrack } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { usePreviewScope } from '../panel/preview-scope'
import { type DrawnBox, drawnBoxOf, isInBox } from './boxes'
import { MotionPathOverlay } from './motion-path'
import { SelectionFrame, SelectionGrips } from './selection-overlay'
import type { SnapLine } from './snapping'
import { useTransformGesture } from './use-transform-gesture'

const DOUBLE_PRESS_MS = 400
/** Screen pixels around the selected clip that still belong to it. */
const GRAB_MARGIN = 5

interface TransformToolProps {
  /** Those in the picture now. */
  clips: readonly ActiveClip[]
  tracks: readonly TimelineTrack[]
  canvas: { width: number; height: number }
  time: number
  /** Screen pixels of one canvas pixel. */
  scale: number
  pan: Point
}

/** Other tools have the pointer then. */
const isPutAway = ({ toolMode, textEditingClipId, cropEditingClipId, hslQualifierPicking }: EditorState) =>
  toolMode === 'text' ||
  toolMode === 'pen' ||
  toolMode === 'track' ||
  Boolean(textEditingClipId || cropEditingClipId || hslQualifierPicking)

/** Selects clips by a press on the picture, and moves, scales and turns them there. */
export function TransformTool(props: TransformToolProps) {
  return useEditorSelector(isPutAway) ? null : <TransformSurface {...props} />
}

const describe = (box: DrawnBox | null) => box && `${box.width} ${box.height} ${box.matrix}`

/** Where a clip is drawn, as soon as it is. */
function useDrawnBox(clip: ActiveClip | undefined): DrawnBox | null {
  const { elements } = usePreviewScope()
  const [box, setBox] = useState<DrawnBox | null>(null)
  useLayoutEffect(() => {
    const next = clip ? drawnBoxOf(clip, elements) : null
    setBox((old) => (describe(old) === describe(next) ? old : next))
  })
  return box
}

function TransformSurface({ clips, tracks, canvas, time, scale, pan }: TransformToolProps) {
  const { dispatch } = useEditor()
  const { elements } = usePreviewScope()
  const selectedId = useEditorSelector((state) => state.selectedClipId)
  const surface = useRef<HTMLDivElement>(null)
  const frame = useRef<SVGSVGElement>(null)
  const lastPress = useRef<{ id?: string; at: number }>({ at: 0 })
  const selected = clips.find(({ id }) => id === selectedId)
  const measured = useDrawnBox(selected)
  const unit = 1 / scale

  const toCanvas = (event: PointerEvent): Point => {
    const box = frame.current!.getBoundingClientRect()
    return { x: (event.clientX - box.left) / scale, y: (event.clientY - box.top) / scale }
  }
  const { live, begin, move, end } = useTransformGesture({ clips, canvas, time, unit, surface, toCanvas })

  const clipAt = (point: Point) =>
    clips
      .toSorted((a, b) => b.zIndex - a.zIndex)
      .find((clip) => {
        const box = drawnBoxOf(clip, elements)
        return box && isInBox(box, point)
      })
  const isLocked = (clip: ActiveClip) => clip.locked || tracks.find(({ id }) => id === clip.trackId)?.locked
  const select = (clip: ActiveClip | undefined) => {
    if (clip?.id !== selectedId) dispatch({ type: 'SELECT_CLIP', payload: clip?.id ?? null })
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    const point = toCanvas(event)
    const above = clipAt(point)
    const { id, at } = lastPress.current
    const isDouble = id === above?.id && event.timeStamp - at < DOUBLE_PRESS_MS
    lastPress.current = { id: above?.id, at: isDouble ? 0 : event.timeStamp }
    const isOnSelected = measured && isInBox(measured, point, GRAB_MARGIN * unit)
    if (!selected || isLocked(selected) || !isOnSelected) return select(above)
    begin(event, selected, 'move', () => {
      // A clip that lies on the selected one can be picked, and still be dragged past.
      if (above && above.id !== selected.id) select(above)
      else if (isDouble && selected.type === 'text')
        dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId: selected.id } })
    })
  }

  const box = measured && live ? { ...measured, matrix: live.live.multiply(measured.matrix) } : measured
  const top = frame.current
    ? (surface.current!.getBoundingClientRect().top - frame.current.getBoundingClientRect().top) / scale
    : 0
  const layer = (children: ReactNode, className = '', ref?: typeof frame) => (
    <svg
      ref={ref}
      aria-hidden="true"
      viewBox={`0 0 ${canvas.width} ${canvas.height}`}
      className={`pointer-events-none absolute top-1/2 left-1/2 overflow-visible ${className}`}
      style={{
        width: canvas.width * scale,
        height: canvas.height * scale,
        transform: `translate(-50%, -50%) translate(${pan.x}px, ${pan.y}px)`,
      }}
    >
      {children}
    </svg>
  )
  const selection = selected && box && { box, unit, isText: selected.type === 'text' }
  return (
    <div
      ref={surface}
      data-testid="transform-tool"
      className="absolute inset-0 touch-none"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={() => end(true)}
      onPointerCancel={() => end(false)}
    >
      {layer(selection && <SelectionFrame {...selection} />, '', frame)}
      {layer(
        <>
          {selected && <MotionPathOverlay clip={selected} canvas={canvas} unit={unit} />}
          {selection && (
            <SelectionGrips
              {...selection}
              top={top}
              onGrip={(handle, event) => {
                if (event.button !== 0 || isLocked(selected)) return
                event.stopPropagation()
                begin(event, selected, handle)
              }}
            />
          )}
          {live?.lines?.map((line, index) => (
            <Guide key={index} {...line} unit={unit} />
          ))}
        </>,
        // Above the buttons that the monitor shows over the picture.
        'z-30',
      )}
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
