import { type PointerEvent, useRef, useState } from 'react'
import type { EditorState } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { CanvasDrawing, type CanvasView, pointOnCanvas } from '../CanvasDrawing'

type Line = NonNullable<EditorState['guides']>[number]

/** Moves the user's own guide lines; one that is dragged out of the picture is gone. */
export function GuideLines({ canvas, scale, pan }: CanvasView) {
  const dispatch = useDispatch()
  const lines = useEditorSelector((state) => state.guides)
  const drawing = useRef<SVGSVGElement>(null)
  const [held, setHeld] = useState<Line | null>(null)
  if (!lines?.length) return null
  const lengthOf = ({ orientation }: Line) => (orientation === 'vertical' ? canvas.width : canvas.height)
  const follow = (line: Line, event: PointerEvent): Line => {
    const { x, y } = pointOnCanvas(drawing.current!, event, scale)
    return { ...line, position: Math.round(line.orientation === 'vertical' ? x : y) }
  }
  const end = (event: PointerEvent) => {
    setHeld(null)
    // A press that moves nothing is no edit.
    if (!held || lines.includes(held)) return
    const left = follow(held, event)
    const isInside = left.position > 0 && left.position < lengthOf(left)
    const payload = lines.flatMap((line) => (line.id !== left.id ? [line] : isInside ? [left] : []))
    dispatch({ type: 'SET_GUIDES', payload })
  }
  return (
    <CanvasDrawing ref={drawing} {...{ canvas, scale, pan }} className="z-30">
      {lines.map((stored) => {
        const line = held?.id === stored.id ? held : stored
        const isUpright = line.orientation === 'vertical'
        const place = isUpright
          ? { x1: line.position, x2: line.position, y1: 0, y2: canvas.height }
          : { x1: 0, x2: canvas.width, y1: line.position, y2: line.position }
        return (
          <line
            key={line.id}
            data-guide={line.orientation}
            {...place}
            strokeWidth={7 / scale}
            className={`pointer-events-auto ${isUpright ? 'cursor-ew-resize' : 'cursor-ns-resize'} ${held === line ? 'stroke-accent/60' : 'stroke-transparent hover:stroke-accent/30'}`}
            onPointerDown={(event) => {
              if (event.button !== 0 || line.locked) return
              event.stopPropagation()
              event.currentTarget.setPointerCapture(event.pointerId)
              setHeld(line)
            }}
            onPointerMove={(event) => held && setHeld(follow(held, event))}
            onPointerUp={end}
            onPointerCancel={() => setHeld(null)}
          />
        )
      })}
    </CanvasDrawing>
  )
}
