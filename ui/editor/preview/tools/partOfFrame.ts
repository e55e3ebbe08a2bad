import { type ClipRect, normalizeClipRect } from '@/common/frame'
import type { Size } from '@/common/geometry'
import type { ClipProps } from '@/common/project'
import { boundsOf, type DrawnBox, fromCanvas } from './boxes'

/** The path that keeps a part of the frame in its place while the layer that it cuts is moved. */
export function pathOfStillPart({ x, y, w, h }: ClipRect, live: DOMMatrix, canvas: Size): string {
  const back = live.inverse()
  const corners = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ].map(([across, down]) =>
    back.transformPoint({ x: (across! * canvas.width) / 100, y: (down! * canvas.height) / 100 }),
  )
  return `polygon(${corners.map((corner) => `${corner.x}px ${corner.y}px`).join(', ')})`
}

/** What its part of the frame leaves of a clip's box. One that is turned, or not seen at all, stays whole. */
export function boxInPart(box: DrawnBox, props: ClipProps | undefined, canvas: Size): DrawnBox {
  const part = normalizeClipRect(props?.clipRect)
  const { a, b, c, d, is2D } = box.matrix
  if (!part || !is2D || Math.abs(b) + Math.abs(c) > 1e-6) return box
  const bounds = boundsOf(box)
  const left = Math.max(bounds.x, (part.x * canvas.width) / 100)
  const top = Math.max(bounds.y, (part.y * canvas.height) / 100)
  const right = Math.min(bounds.x + bounds.width, ((part.x + part.w) * canvas.width) / 100)
  const bottom = Math.min(bounds.y + bounds.height, ((part.y + part.h) * canvas.height) / 100)
  const middle = fromCanvas(box, { x: (left + right) / 2, y: (top + bottom) / 2 })
  if (right - left < 1 || bottom - top < 1 || !middle) return box
  return {
    ...box,
    width: (right - left) / Math.abs(a),
    height: (bottom - top) / Math.abs(d),
    matrix: box.matrix.translate(middle.x, middle.y),
  }
}
