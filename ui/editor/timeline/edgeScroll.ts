import { HEADER_WIDTH, RULER_HEIGHT } from './geometry'

export interface DragPoint {
  clientX: number
  clientY: number
}

/** How near the edge of the visible part a held pointer begins to scroll. */
const NEAR = 32
const FASTEST = 20
/** A press near an edge scrolls only once it is dragged towards it. */
const TOWARDS = 8

export type ScrollAxis = 'x' | 'both'

const speedAt = (inside: number) => Math.min(1, Math.max(0, (NEAR - inside) / NEAR)) * FASTEST

function way(at: number, from: number, low: number, high: number): number {
  if (at > from + TOWARDS) return speedAt(high - at)
  return at < from - TOWARDS ? -speedAt(at - low) : 0
}

/** Scrolls one step when the pointer is held near an edge; answers whether anything moved. */
export function scrollAtEdge(area: HTMLElement, axis: ScrollAxis, point: DragPoint, pressed: DragPoint) {
  const { left, top, width, height } = area.getBoundingClientRect()
  const before = [area.scrollLeft, area.scrollTop]
  area.scrollLeft += way(point.clientX, pressed.clientX, left + HEADER_WIDTH, left + width)
  if (axis === 'both') {
    area.scrollTop += way(point.clientY, pressed.clientY, top + RULER_HEIGHT, top + height)
  }
  return area.scrollLeft !== before[0] || area.scrollTop !== before[1]
}
