import { sum } from '@/common/basics'
import type { Size } from './crop'

/** An upright rectangle by its upper left corner. */
export interface Rect {
  x: number
  y: number
  w: number
  h: number
}

/** Edges of an upright rectangle. */
export interface Bounds {
  x0: number
  y0: number
  x1: number
  y1: number
}

/** Where something begins and ends along one axis. */
export interface Span {
  low: number
  high: number
}

/** How far each of them moves so that all gaps are the same; the outermost two stay. */
export function toEqualGaps(spans: Iterable<readonly [string, Span]>): Map<string, number> {
  const ordered = [...spans].sort(([, a], [, b]) => a.low + a.high - b.low - b.high)
  let at = ordered[0]?.[1].low ?? 0
  const filled = sum(ordered.map(([, { low, high }]) => high - low))
  const gap = ((ordered.at(-1)?.[1].high ?? 0) - at - filled) / (ordered.length - 1)
  return new Map(
    ordered.map(([id, { low, high }]) => {
      const way = at - low
      at += high - low + gap
      return [id, way]
    }),
  )
}

/** A placed picture: its middle, its size, and its turn in degrees. */
export interface PlacementBox {
  cx: number
  cy: number
  w: number
  h: number
  rot: number
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

/** The upright rectangle around a turned one. */
export function rotatedBoxBounds({ cx, cy, w, h, rot }: PlacementBox): Bounds {
  const [cos, sin] = [Math.abs(Math.cos(radians(rot))), Math.abs(Math.sin(radians(rot)))]
  const [x, y] = [(w * cos + h * sin) / 2, (w * sin + h * cos) / 2]
  return { x0: cx - x, y0: cy - y, x1: cx + x, y1: cy + y }
}

/** A place relative to a turned picture's middle, along the picture's own sides. */
export function inOwnAxes({ cx, cy, rot }: PlacementBox, x: number, y: number): [number, number] {
  const [cos, sin] = [Math.cos(radians(rot)), Math.sin(radians(rot))]
  return [(x - cx) * cos + (y - cy) * sin, (y - cy) * cos - (x - cx) * sin]
}

export const shorterSide = ({ width, height }: Size) => Math.min(width, height)

/** Letters and the ways of animations are measured for HD: how much larger a finer frame has them. */
export const finerThanHd = (frame: Size) => (shorterSide(frame) > 1080 ? shorterSide(frame) / 1080 : 1)

/** A picture as large as it is shown in a frame: whole, or filling it. */
export function fitInto(picture: Size, frame: Size, fit: 'contain' | 'cover'): Size {
  const choose = fit === 'cover' ? Math.max : Math.min
  const zoom = choose(frame.width / picture.width, frame.height / picture.height)
  return { width: picture.width * zoom, height: picture.height * zoom }
}
