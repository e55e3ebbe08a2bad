import { clamp } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { type Box, bottom, middle, overlap, right } from './boxes'

/** The subject in pixels of the frame. */
export interface Placed {
  box: Box
  head: boolean
  face?: Box | null
  near?: Box | null
}

/** Air above a head, in shares of the window; above a face, in its own heights. */
const HEAD_ROOM = 0.12
const FACE_ROOM = 0.35
const FACE_DOWN = 1.15

/** Where a window may begin so that it lies in the frame and holds the part to keep. */
const rangeOf = (frame: number, window: number, keepStart = 0, keepEnd = window): [number, number] => {
  const least = Math.max(0, keepEnd - window)
  return [least, Math.max(least, Math.min(frame - window, keepStart))]
}

const rangesOf = ({ width, height }: Size, w: number, h: number, keep: Box | null) =>
  keep
    ? { x: rangeOf(width, w, keep.x, right(keep)), y: rangeOf(height, h, keep.y, bottom(keep)) }
    : { x: [0, width - w] as [number, number], y: [0, height - h] as [number, number] }

/** Moves a window towards what should be in it too, if it may go so far. */
function towards(at: number, window: number, start: number, end: number, [least, most]: [number, number]) {
  if (end - start > window) return at
  const moved = at > start ? start : at + window < end ? end - window : at
  return moved >= least - 1e-6 && moved <= most + 1e-6 ? moved : at
}

function topFor({ box, head, face }: Placed, h: number): number {
  if (face) {
    const above = face.y - FACE_ROOM * face.h - HEAD_ROOM * h
    return Math.max(above, face.y + FACE_DOWN * face.h - h)
  }
  return head ? box.y - HEAD_ROOM * h : middle(box).y - h / 2
}

/** Puts a window on the subject, with air above its head. */
export function placeOnSubject(
  frame: Size,
  w: number,
  h: number,
  subject: Placed | null,
  keep: Box | null,
): Box {
  const ranges = rangesOf(frame, w, h, keep)
  const centre = subject ? middle(subject.box).x : frame.width / 2
  let x = clamp(centre - w / 2, ...ranges.x)
  let y = clamp(subject ? topFor(subject, h) : (frame.height - h) / 2, ...ranges.y)
  const near = subject?.near
  if (near) {
    x = towards(x, w, near.x, right(near), ranges.x)
    y = towards(y, h, near.y, bottom(near), ranges.y)
  }
  return { x, y, w, h }
}

/** How much the distance from logos counts in a picture that is zoomed. */
const ZOOM_SHARE = 0.25

/** The window nearest to the subject that touches none of the marks; null when there is none of this size. */
export function clearWindow(
  frame: Size,
  { w, h }: { w: number; h: number },
  marks: readonly Box[],
  zoom: number,
  subject: Placed | null,
  keep: Box | null,
): Box | null {
  const target = placeOnSubject(frame, w, h, subject, keep)
  const ranges = rangesOf(frame, w, h, keep)
  const starts = (at: number, middleAt: number, range: [number, number], besides: number[]) => [
    ...new Set([at, middleAt, ...range, ...besides].map((one) => clamp(one, ...range))),
  ]
  const xs = starts(
    target.x,
    (frame.width - w) / 2,
    ranges.x,
    marks.flatMap((mark) => [mark.x - w, right(mark)]),
  )
  const ys = starts(
    target.y,
    (frame.height - h) / 2,
    ranges.y,
    marks.flatMap((mark) => [mark.y - h, bottom(mark)]),
  )
  const diagonal = Math.hypot(frame.width, frame.height)
  let best: Box | null = null
  let least = Infinity
  for (const x of xs)
    for (const y of ys) {
      const window = { x, y, w, h }
      if (marks.some((mark) => overlap(mark, window))) continue
      let cost = Math.hypot(x - target.x, y - target.y) / diagonal
      if (zoom > 0 && marks.length > 0) {
        const centre = middle(window)
        const distances = marks.map((mark) =>
          Math.hypot(middle(mark).x - centre.x, middle(mark).y - centre.y),
        )
        cost -= (ZOOM_SHARE * zoom * Math.min(...distances)) / diagonal
      }
      if (cost < least - 1e-9) {
        least = cost
        best = window
      }
    }
  return best
}
