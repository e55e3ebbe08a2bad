import { type PointerEvent, useRef, useState } from 'react'
import type { Vec2 } from '@/common/graphics'
import { giveUpOnEscape, isStill, type Spot } from '@/ui/shell/kit'
import { toolLabel } from '../../tools'
import { useStage } from '../stage'
import { type DrawnShape, dragVector, drawnShapeParams, type ShapeDragKind } from './drawnShape'

export interface ShapeReport {
  start: Vec2
  end: Vec2
  moved: boolean
  square: boolean
  /** Makes a layer of its own although a shape layer is selected. */
  alt: boolean
}

interface Drag {
  start: Vec2
  from: Spot
  alt: boolean
}

type Preview = Pick<ShapeReport, 'start' | 'end' | 'square'>

interface ShapeDragToolProps {
  tool: ShapeDragKind
  onCreate: (shape: DrawnShape, baseName: string, report: ShapeReport) => void
}

/** Draws a shape by dragging out its box, or a line from end to end. */
export function ShapeDragTool({ tool, onCreate }: ShapeDragToolProps) {
  const { toPixel, toScreen } = useStage()
  const drag = useRef<Drag | null>(null)
  const [preview, setPreview] = useState<Preview | null>(null)
  const name = toolLabel(tool) ?? 'Form'

  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    const start = toPixel(event)
    drag.current = { start, from: { clientX: event.clientX, clientY: event.clientY }, alt: event.altKey }
    setPreview({ start, end: start, square: event.shiftKey })
  }
  const move = (event: PointerEvent) => {
    if (drag.current) setPreview({ start: drag.current.start, end: toPixel(event), square: event.shiftKey })
  }
  const cancel = () => {
    drag.current = null
    setPreview(null)
  }
  const release = (event: PointerEvent) => {
    const held = drag.current
    if (!held) return
    cancel()
    const { start, from } = held
    const end = toPixel(event)
    const moved = !isStill(from, event)
    const square = event.shiftKey && tool !== 'line'
    const alt = held.alt || event.altKey
    onCreate(drawnShapeParams(tool, start, end, { moved, square }), name, { start, end, moved, square, alt })
  }

  return (
    <div
      role="application"
      aria-label={`${name} zeichnen`}
      data-tool={tool}
      className="absolute inset-0 cursor-crosshair touch-none"
      onPointerDown={press}
      onGotPointerCapture={giveUpOnEscape}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={cancel}
    >
      {preview && <Drawing tool={tool} {...preview} toScreen={toScreen} />}
    </div>
  )
}

interface DrawingProps extends Preview {
  tool: ShapeDragKind
  toScreen: (point: Vec2) => Vec2
}

function Drawing({ tool, start, end, square, toScreen }: DrawingProps) {
  const [x, y] = toScreen(start)
  const to = toScreen(end)
  if (tool === 'line')
    return (
      <svg aria-hidden="true" className="absolute inset-0 h-full w-full overflow-visible">
        <line x1={x} y1={y} x2={to[0]} y2={to[1]} strokeWidth={2} className="stroke-accent" />
      </svg>
    )
  const [dx, dy] = dragVector([x, y], to, square)
  return (
    <div
      className="absolute border border-accent bg-accent/15"
      style={{
        left: Math.min(x, x + dx),
        top: Math.min(y, y + dy),
        width: Math.abs(dx),
        height: Math.abs(dy),
        borderRadius: tool === 'ellipse' ? '50%' : undefined,
      }}
    />
  )
}
