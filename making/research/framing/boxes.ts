import type { Box } from '@/common/plan'

export type { Box }

/** Shares of the frame: from the left, from the top, width, height. */
export type NormalBox = [x: number, y: number, w: number, h: number]

export type BoxLike = readonly number[] | Box | null | undefined

/** Null for what is no box: models and detectors write many things. */
export function readBox(value: unknown): Box | null {
  const list = Array.isArray(value) ? value : value && typeof value === 'object' ? Object(value) : null
  if (!list) return null
  const [x, y, w, h] = Array.isArray(list) ? list : [list.x, list.y, list.w, list.h]
  return [x, y, w, h].every((side) => typeof side === 'number' && Number.isFinite(side)) && w > 0 && h > 0
    ? { x, y, w, h }
    : null
}

export const fourDecimals = ({ x, y, w, h }: Box): NormalBox =>
  [x, y, w, h].map((side) => Number(side.toFixed(4))) as NormalBox

export const asList = ({ x, y, w, h }: Box): NormalBox => [x, y, w, h]

/** From edge to edge; null when nothing is left between them. */
export const between = (left: number, top: number, right: number, bottom: number): Box | null =>
  right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : null

export const right = ({ x, w }: Box) => x + w
export const bottom = ({ y, h }: Box) => y + h
export const middle = ({ x, y, w, h }: Box) => ({ x: x + w / 2, y: y + h / 2 })
export const area = ({ w, h }: Box) => w * h

type Choose = (...values: number[]) => number

const joined = (a: Box, b: Box, start: Choose, end: Choose) =>
  between(start(a.x, b.x), start(a.y, b.y), end(right(a), right(b)), end(bottom(a), bottom(b)))

/** Boxes that only touch don't. */
export const overlap = (a: Box, b: Box) => joined(a, b, Math.max, Math.min)

export const union = (a: Box, b: Box) => joined(a, b, Math.min, Math.max)!

export function holdsMiddle(outer: Box, inner: Box): boolean {
  const { x, y } = middle(inner)
  return x >= outer.x && x <= right(outer) && y >= outer.y && y <= bottom(outer)
}

/** Shares of a frame in its pixels, with a margin, as far as they lie inside. */
export function toPixels(value: BoxLike, width: number, height: number, margin = 0): Box | null {
  const box = readBox(value)
  if (!box) return null
  const from = (start: number) => Math.max(0, Math.min(1, start) - margin)
  const to = (end: number) => Math.min(1, Math.max(0, end) + margin)
  return between(from(box.x) * width, from(box.y) * height, to(right(box)) * width, to(bottom(box)) * height)
}

/** What lies around a face, in sizes of the face. */
export const around = (face: Box, sides: number, above: number, down: number): Box => ({
  x: face.x - sides * face.w,
  y: face.y - above * face.h,
  w: face.w * (1 + 2 * sides),
  h: face.h * (above + down),
})
