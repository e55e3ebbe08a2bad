/*
 * Lays a transparent surface over its positioned parent and reports a new offset while the pointer
 * drags. It keeps no offset itself: the owner must pass the reported one back in.
 */
import type { Vec2 } from '@/common/graphics'
import { trackPointerDrag } from '../editing'

/** The hand: moves the picture as far as the pointer. */
export const PanOverlay = ({ offset, onPan }: { offset: Vec2; onPan: (offset: Vec2) => void }) => (
  <div
    data-tool="hand"
    className="absolute inset-0 cursor-grab touch-none active:cursor-grabbing"
    onPointerDown={(event) => {
      if (event.button > 1) return
      event.preventDefault()
      const { clientX, clientY } = event
      trackPointerDrag((move) =>
        onPan([offset[0] + move.clientX - clientX, offset[1] + move.clientY - clientY]),
      )
    }}
  />
)
