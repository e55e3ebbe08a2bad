import type { FrameRate } from '@/common/graphics'
import { snapTicksToFrame, TICKS_PER_SECOND } from '@/common/time'
import { STILL_PX } from '@/ui/shell/kit'

interface FrameDragStepper {
  /** The ticks to move on, now that the pointer is `dx` pixels from where it was pressed; none for no new frame. */
  step(dx: number, accept?: (total: number) => boolean): number | null
  /** Ticks since the press. */
  readonly total: number
  readonly dragging: boolean
}

/** Turns the way of a pointer into whole frames. */
export function frameDragStepper({
  pxPerSecond,
  fps,
  earliest = Number.NEGATIVE_INFINITY,
}: {
  pxPerSecond: number
  fps: FrameRate
  /** The furthest way back, in ticks; who pulls further stays there. */
  earliest?: number
}): FrameDragStepper {
  let total = 0
  let dragging = false
  return {
    step(dx, accept) {
      if (!dragging && Math.abs(dx) < STILL_PX) return null
      dragging = true
      const next = Math.max(earliest, snapTicksToFrame((dx / pxPerSecond) * TICKS_PER_SECOND, fps))
      if (next === total || accept?.(next) === false) return null
      const delta = next - total
      total = next
      return delta
    },
    get total() {
      return total
    },
    get dragging() {
      return dragging
    },
  }
}
