import { type Bounds, boundsThrough, type Mat3 } from '@/common/graphics'

/** Whole pixels of a frame. */
export type Region = Bounds

export const wholeFrame = ({ width, height }: { width: number; height: number }): Region => ({
  x: 0,
  y: 0,
  w: width,
  h: height,
})

/** The pixels that a box of a layer's space can touch, as far as they lie in another region. */
export function regionOf(box: Bounds, world: Mat3, within: Region): Region | null {
  const { x0, y0, x1, y1 } = boundsThrough(world, box)
  const left = Math.max(within.x, Math.floor(x0) - 1)
  const top = Math.max(within.y, Math.floor(y0) - 1)
  const right = Math.min(within.x + within.w, Math.ceil(x1) + 1)
  const bottom = Math.min(within.y + within.h, Math.ceil(y1) + 1)
  return right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : null
}

export function joined(a: Region, b: Region): Region {
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y }
}
