import { clamp } from '@/common/basics'
import { TICKS_PER_SECOND } from '@/common/time'

/** Which part of the time a row of pixels shows. */
export interface TimeView {
  pxPerSecond: number
  /** Ticks at the left edge. */
  scrollTicks: number
}

export const MIN_PX_PER_SECOND = 2
export const MAX_PX_PER_SECOND = 4000
export const START_VIEW: TimeView = { pxPerSecond: 100, scrollTicks: 0 }

/** Free room before the first moment, so that a key there can be seen whole. */
export const INSET = 8

export const xOfTicks = (t: number, { pxPerSecond, scrollTicks }: TimeView): number =>
  ((t - scrollTicks) / TICKS_PER_SECOND) * pxPerSecond + INSET

export const ticksOfX = (x: number, { pxPerSecond, scrollTicks }: TimeView): number =>
  Math.round(((x - INSET) / pxPerSecond) * TICKS_PER_SECOND + scrollTicks)

export const ticksOfWidth = (pixels: number, { pxPerSecond }: Pick<TimeView, 'pxPerSecond'>): number =>
  Math.round((pixels / pxPerSecond) * TICKS_PER_SECOND)

/** The end of the composition never leaves the right edge, nor its beginning the left one. */
export function clampView(view: TimeView, duration: number, laneWidth: number): TimeView {
  const span = ticksOfWidth(Math.max(0, laneWidth - INSET), view)
  const scrollTicks = clamp(view.scrollTicks, 0, Math.max(0, duration - span))
  return scrollTicks === view.scrollTicks ? view : { ...view, scrollTicks }
}

/** Zooms so that the moment under the pointer stays there. */
export function zoomAt(view: TimeView, x: number, factor: number): TimeView {
  const pxPerSecond = clamp(view.pxPerSecond * factor, MIN_PX_PER_SECOND, MAX_PX_PER_SECOND)
  const inside = Math.max(0, x - INSET)
  const held = view.scrollTicks + (inside / view.pxPerSecond) * TICKS_PER_SECOND
  return { pxPerSecond, scrollTicks: Math.round(held - (inside / pxPerSecond) * TICKS_PER_SECOND) }
}

export const WHEEL_ZOOM = 0.002
