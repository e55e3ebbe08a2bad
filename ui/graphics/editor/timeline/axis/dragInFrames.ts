import type { FrameRate } from '@/common/graphics'
import { type EditGesture, onEscape, trackPointerDrag } from '../../editing'
import { frameDragStepper } from './frameDrag'

interface FrameDrag {
  kind: string
  pxPerSecond: number
  fps: FrameRate
  begin: (kind: string) => EditGesture
  /** Refuses places on the way; where the pointer is let go, the last step counts all the same. */
  accept?: (total: number) => boolean
  onStep: (delta: number, total: number, coalesceKey: string) => void
  onEnd?: (wasDragged: boolean) => void
}

/** Follows a pressed pointer in whole frames. All of it is one step of the history; Escape takes it back. */
export function dragInFrames({ clientX }: { clientX: number }, drag: FrameDrag): void {
  const stepper = frameDragStepper(drag)
  let gesture: EditGesture | null = null
  const follow = (event: PointerEvent, accept = drag.accept) => {
    const delta = stepper.step(event.clientX - clientX, accept)
    if (delta === null) return
    if (!gesture) {
      gesture = drag.begin(drag.kind)
      gesture.onEnd(letGo)
    }
    drag.onStep(delta, stepper.total, gesture.key)
  }
  const detach = trackPointerDrag(
    (event) => follow(event),
    (event) => {
      if (event.type === 'pointerup' && stepper.dragging) follow(event, () => true)
      letGo()
      drag.onEnd?.(stepper.dragging)
      gesture?.end()
    },
  )
  function letGo() {
    detach()
    ignoreEscape()
  }
  const ignoreEscape = onEscape(() => (gesture ? gesture.cancel() : letGo()))
}
