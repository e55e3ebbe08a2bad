import type { Vec2 } from '@/common/graphics'

export interface ViewPlace {
  /** Screen pixels for one pixel of the composition. */
  zoom: number
  /** The composition's upper left corner, in screen pixels. */
  pan: Vec2
}

export const compToScreen = ([x, y]: Vec2, { zoom, pan }: ViewPlace): Vec2 => [
  x * zoom + pan[0],
  y * zoom + pan[1],
]

export const screenToComp = ([x, y]: Vec2, { zoom, pan }: ViewPlace): Vec2 => [
  (x - pan[0]) / (zoom || 1),
  (y - pan[1]) / (zoom || 1),
]

export function fitZoom([width, height]: Vec2, [room, roomDown]: Vec2, margin = 24): number {
  if (!(width > 0 && height > 0)) return 1
  const zoom = Math.min((room - 2 * margin) / width, (roomDown - 2 * margin) / height)
  return Number.isFinite(zoom) && zoom > 0 ? zoom : 1
}
