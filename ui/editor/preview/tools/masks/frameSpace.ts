import type { PointerEvent } from 'react'
import type { Point } from '@/common/project'
import type { DrawnBox } from '../boxes'
import { pointOnCanvas } from '../CanvasDrawing'

/** A clip's own frame, on which its masks lie, and the canvas that shows it moved, scaled and turned. */
export function frameSpace({ matrix }: DrawnBox, canvas: { width: number; height: number }, scale: number) {
  const toCanvas = matrix.translate(-canvas.width / 2, -canvas.height / 2)
  const { a, b, c, d, e, f } = toCanvas
  return {
    transform: `matrix(${a} ${b} ${c} ${d} ${e} ${f})`,
    /** Keeps a mark as large on the screen as it is drawn. */
    steady: `scale(${1 / scale / (Math.hypot(a, b) || 1)} ${1 / scale / (Math.hypot(c, d) || 1)})`,
    /** The place under the pointer, in pixels of the clip's frame. */
    at(drawing: SVGSVGElement, event: PointerEvent): Point {
      const { x, y } = toCanvas.inverse().transformPoint(pointOnCanvas(drawing, event, scale))
      return { x, y }
    },
    inPercent: ({ x, y }: Point): Point => ({ x: (x / canvas.width) * 100, y: (y / canvas.height) * 100 }),
  }
}
