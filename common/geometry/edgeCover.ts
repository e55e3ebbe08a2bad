import { clamp } from '@/common/basics'
import { type Bounds, inOwnAxes, type PlacementBox, rotatedBoxBounds } from './boxes'

const TOLERANCE = 2
const NOTHING = 1e-9

/** The part of the frame that a resting picture fills, as long as it reaches one of the frame's edges. */
function coveredPart(rest: PlacementBox, frame: Bounds): Bounds | null {
  const box = rotatedBoxBounds(rest)
  const isInside = box.x0 < frame.x1 && box.x1 > frame.x0 && box.y0 < frame.y1 && box.y1 > frame.y0
  const reaches =
    box.x0 <= frame.x0 + TOLERANCE ||
    box.x1 >= frame.x1 - TOLERANCE ||
    box.y0 <= frame.y0 + TOLERANCE ||
    box.y1 >= frame.y1 - TOLERANCE
  if (!isInside || !reaches) return null
  return {
    x0: clamp(box.x0, frame.x0, frame.x1),
    y0: clamp(box.y0, frame.y0, frame.y1),
    x1: clamp(box.x1, frame.x0, frame.x1),
    y1: clamp(box.y1, frame.y0, frame.y1),
  }
}

/** Back to the nearest place from which a span still covers another one. */
function shifted(middle: number, half: number, from: number, to: number): number {
  if (middle - half > from) return from + half
  return middle + half < to ? to - half : middle
}

/** What a moved picture needs so that no background shows where the resting one covered a frame's edge. */
export function edgeCover(moved: PlacementBox, rest: PlacementBox, frame: Bounds) {
  const target = moved.w > 0 && moved.h > 0 ? coveredPart(rest, frame) : null
  if (!target) return null
  const box = rotatedBoxBounds(moved)
  const [width, height] = [box.x1 - box.x0, box.y1 - box.y0]
  let scale = Math.max(1, (target.x1 - target.x0) / width, (target.y1 - target.y0) / height)
  const cx = shifted(moved.cx, (width * scale) / 2, target.x0, target.x1)
  const cy = shifted(moved.cy, (height * scale) / 2, target.y0, target.y1)
  if (moved.rot % 360) {
    const placed = { ...moved, cx, cy }
    const corners = [target.x0, target.x1].flatMap((x) => [target.y0, target.y1].map((y) => [x, y] as const))
    const reach = corners.map(([x, y]) => {
      const [along, across] = inOwnAxes(placed, x, y)
      return Math.max((2 * Math.abs(along)) / moved.w, (2 * Math.abs(across)) / moved.h)
    })
    scale = Math.max(scale, ...reach)
  }
  const [dx, dy] = [cx - moved.cx, cy - moved.cy]
  return scale <= 1 + NOTHING && Math.abs(dx) < NOTHING && Math.abs(dy) < NOTHING ? null : { scale, dx, dy }
}
