import type { PointerEvent, ReactNode, Ref } from 'react'
import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'

export interface CanvasView {
  canvas: Size
  /** Screen pixels of one canvas pixel. */
  scale: number
  pan: Point
}

interface CanvasDrawingProps extends CanvasView {
  ref?: Ref<SVGSVGElement>
  /** What its places count from. */
  from?: 'corner' | 'middle'
  className?: string
  children?: ReactNode
}

/** A drawing in canvas pixels that lies on the picture and may reach beyond it. */
export const CanvasDrawing = ({
  ref,
  canvas,
  scale,
  pan,
  from,
  className = '',
  children,
}: CanvasDrawingProps) => (
  <svg
    ref={ref}
    aria-hidden="true"
    viewBox={`${from === 'middle' ? `${-canvas.width / 2} ${-canvas.height / 2}` : '0 0'} ${canvas.width} ${canvas.height}`}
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

/** Places as a line in the drawing has them. */
export const listOf = (places: readonly Point[]) => places.map(({ x, y }) => `${x},${y}`).join(' ')

export function pointOnCanvas(drawing: SVGSVGElement, event: PointerEvent, scale: number): Point {
  const box = drawing.getBoundingClientRect()
  return { x: (event.clientX - box.left) / scale, y: (event.clientY - box.top) / scale }
}
