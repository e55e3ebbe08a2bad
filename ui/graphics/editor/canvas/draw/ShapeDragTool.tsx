/*
 * Follows one drag and turns it into the parameters of a shape. While the pointer is held, only a
 * local preview changes; the release clears it and reports the shape once through onCreate. Start
 * and end are kept in composition pixels, and the preview converts them to the screen.
 */
import { type PointerEvent, useState } from 'react'
import type { Vec2 } from '@/common/graphics'
import { isStill, type Spot } from '@/ui/shell/kit'
import { trackPointerChoice } from '../../editing'
import { toolLabel } from '../../tools'
import { useStage } from '../stage'
import { type DrawnShape, dragVector, drawnShapeParams, type ShapeDragKind } from './drawnShape'

/**
 * Carries the raw ends of the drag beside the finished shape, so that the receiver can work the
 * shape out again in the space of a layer. The end is not squared here.
 */
export interface ShapeReport {
  start: Vec2
  end: Vec2
  moved: boolean
  square: boolean
  /** Makes a layer of its own although a shape layer is selected. */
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
  const [preview, setPreview] = useState<Preview | null>(null)
  const name = toolLabel(tool) ?? 'Form'

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    const start = toPixel(event)
    // Shift is read anew at each move, so the preview switches between free and equal sides during
    // the drag.
    const show = (at: Spot & { shiftKey: boolean }) =>
      setPreview({ start, end: toPixel(at), square: at.shiftKey })
    show(event)
    trackPointerChoice(show, (release) => {
      setPreview(null)
      // A drag that was broken off creates nothing.
      if (!release) return
      // Shift counts as it stands at the release, whereas Alt counts if it was held at either end.
      // A press that stayed still has moved false and gets the default size.
      const report = {
        start,
        end: toPixel(release),
        moved: !isStill(event, release),
        square: release.shiftKey && tool !== 'line',
        alt: event.altKey || release.altKey,
      }
      onCreate(drawnShapeParams(tool, start, report.end, report), name, report)
    })
  }

  return (
    <div
      role="application"
      aria-label={`${name} zeichnen`}
      data-tool={tool}
      className="absolute inset-0 cursor-crosshair touch-none"
      onPointerDown={press}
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
  // A drag up or left gives negative lengths, hence the minimum and the absolute values. From 100,
  // 100 to 40, 130 with equal sides the vector is -60, 60, which makes a box of 60 by 60 at left
  // 40, top 100.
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
