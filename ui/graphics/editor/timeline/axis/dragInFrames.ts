import type { FrameRate } from '@/common/graphics'
import { type EditGesture, trackEditDrag } from '../../editing'
import { frameDragStepper } from './frameDrag'

interface FrameDrag {
  kind: string
  pxPerSecond: number
  fps: FrameRate
  earliest?: number
  begin: (kind: string) => EditGesture
  /** Refuses places on the way; where the pointer is let go, the last step counts all the same. */
  accept?: (total: number) => boolean
  onStep: (delta: number, total: number, coalesceKey: string) => void
  onEnd?: (wasDragged: boolean) => void
}

/** Follows a pressed pointer in whole frames. All of it is one step of the history; Escape takes it back. */
export function dragInFrames({ clientX }: { clientX: number }, drag: FrameDrag): void {
  const stepper = frameDragStepper(drag)
  const follow = (event: PointerEvent, gesture: () => EditGesture, accept = drag.accept) => {
    const delta = stepper.step(event.clientX - clientX, accept)
    if (delta !== null) drag.onStep(delta, stepper.total, gesture().key)
  }
  trackEditDrag(
    () => drag.begin(drag.kind),
    follow,
    (event, gesture) => {
      if (event.type === 'pointerup' && stepper.dragging) follow(event, gesture, () => true)
      drag.onEnd?.(stepper.dragging)
    },
  )
}
