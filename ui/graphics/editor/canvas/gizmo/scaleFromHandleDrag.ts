import type { Vec2 } from '@/common/graphics'

interface HandleDrag {
  /** Percent. */
  startScale: Vec2
  /** These three in the layer's own space. */
  anchor: Vec2
  handle: Vec2
  pointer: Vec2
  /** Which sides the handle pulls. */
  axes: readonly [x: boolean, y: boolean]
  uniform: boolean
}

/** The scale that brings a handle under the pointer; the anchor stays. */
export function scaleFromHandleDrag(drag: HandleDrag): Vec2 {
  const { startScale, anchor, handle, pointer, axes, uniform } = drag
  const reach: Vec2 = [handle[0] - anchor[0], handle[1] - anchor[1]]
  const wanted: Vec2 = [pointer[0] - anchor[0], pointer[1] - anchor[1]]
  const counts = axes.map((axis, i) => axis && Math.abs(reach[i]!) > 1e-9)
  const ratio = (i: number) => (counts[i] ? wanted[i]! / reach[i]! : 1)
  if (!uniform) return [startScale[0] * ratio(0), startScale[1] * ratio(1)]
  const along =
    counts[0] && counts[1]
      ? (wanted[0] * reach[0] + wanted[1] * reach[1]) / (reach[0] ** 2 + reach[1] ** 2)
      : ratio(0) * ratio(1)
  return [startScale[0] * along, startScale[1] * along]
}
