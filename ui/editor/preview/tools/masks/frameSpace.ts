import type { PointerEvent } from 'react'
import type { Size } from '@/common/geometry'
import type { MaskVertex, Point } from '@/common/project'
import { type DrawnBox, fromCanvas, onCanvas } from '../boxes'
import { pointOnCanvas } from '../CanvasDrawing'

/** A clip's own frame, on which its masks lie, and the canvas that shows it moved, scaled, turned and tilted. */
export const frameSpace = (box: DrawnBox, { width, height }: Size, scale: number) => ({
  inPercent: ({ x, y }: Point): Point => ({ x: (x / width) * 100, y: (y / height) * 100 }),
  /** An outline as the canvas shows it, in pixels. */
  seen: (vertices: readonly MaskVertex[]) =>
    vertices.map(({ x, y, inX = 0, inY = 0, outX = 0, outY = 0 }) => {
      const place = (x: number, y: number) => onCanvas(box, (x / 100 - 0.5) * width, (y / 100 - 0.5) * height)
      const [at, before, behind] = [place(x, y), place(x + inX, y + inY), place(x + outX, y + outY)]
      return {
        ...at,
        inX: before.x - at.x,
        inY: before.y - at.y,
        outX: behind.x - at.x,
        outY: behind.y - at.y,
      }
    }),
  /** The place under the pointer, in pixels of the clip's frame; its middle where that is seen from the side. */
  at(drawing: SVGSVGElement, event: PointerEvent): Point {
    const { x, y } = fromCanvas(box, pointOnCanvas(drawing, event, scale)) ?? { x: 0, y: 0 }
    return { x: x + width / 2, y: y + height / 2 }
  },
})
