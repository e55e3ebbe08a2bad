/*
 * Places the handles on a layer's box and picks the cursor for pulling them.
 */
import type { Vec2 } from '@/common/graphics'

const SIDES = [0, 0.5, 1]

/** At 0 to 1 on the layer's box; corners pull both sides, edges one. */
export const SCALE_HANDLES = SIDES.flatMap((v) =>
  SIDES.map((u) => ({ at: [u, v], axes: [u !== 0.5, v !== 0.5] }) as const),
).filter(({ axes }) => axes[0] || axes[1])

/**
 * Runs around the box, since the gizmo also joins these points to its outline.
 */
export const ROTATION_HANDLES: readonly Vec2[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
]

const CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize']

/**
 * Opposite directions share a cursor: eighths 1 and -3 both give index 1, the double modulo
 * keeping it positive.
 */
export function resizeCursor(middle: Vec2, at: Vec2): string {
  const eighth = Math.round(Math.atan2(at[1] - middle[1], at[0] - middle[0]) / (Math.PI / 4))
  return CURSORS[((eighth % 4) + 4) % 4]!
}
