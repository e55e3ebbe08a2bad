import { area, around, type Box, fourDecimals, holdsMiddle, type NormalBox, overlap, union } from './boxes'
import type { Placed } from './place'

/** A smaller face is not what the picture is about. */
const FACE_SHARE = 0.08

interface Known {
  subject: Placed | null
  important: Box | null
  /** The part to keep, as it was given. */
  keep: Box | null
  faces: readonly Box[]
}

function focusArea({ subject, important, keep }: Known): Box | null {
  const face = subject?.face
  const head = face && around(face, 0.1, 0.35, 1.15)
  if (important) return head && holdsMiddle(important, face) ? union(important, head) : important
  if (head) return !keep || area(face) >= FACE_SHARE * area(keep) ? head : keep
  return subject?.box ?? keep
}

/** What matters inside a window, in shares of it. */
export function focusIn(window: Box, known: Known): NormalBox | undefined {
  const found = focusArea(known)
  if (!found) return undefined
  const all = known.faces
    .filter((face) => holdsMiddle(found, face))
    .reduce((sum, face) => union(sum, around(face, 0.1, 0.35, 1)), found)
  const inside = overlap(all, window)
  if (!inside) return undefined
  const { x, y, w, h } = window
  return fourDecimals({ x: (inside.x - x) / w, y: (inside.y - y) / h, w: inside.w / w, h: inside.h / h })
}
