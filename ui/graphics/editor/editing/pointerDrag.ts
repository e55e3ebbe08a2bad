import type { EditGesture } from './gesture'

type PointerCallback = (event: PointerEvent) => void

/** Follows a pressed pointer until it is released, also outside of the panel. Answers what lets go of it. */
export function trackPointerDrag(
  onMove: PointerCallback,
  onEnd?: PointerCallback,
  gesture?: EditGesture | null,
  target: EventTarget = window,
): () => void {
  const move = (event: Event) => onMove(event as PointerEvent)
  const detach = () => {
    target.removeEventListener('pointermove', move)
    target.removeEventListener('pointerup', release)
    target.removeEventListener('pointercancel', release)
  }
  const release = (event: Event) => {
    detach()
    try {
      onEnd?.(event as PointerEvent)
    } finally {
      gesture?.end()
    }
  }
  target.addEventListener('pointermove', move)
  target.addEventListener('pointerup', release)
  target.addEventListener('pointercancel', release)
  gesture?.onEnd(detach)
  return detach
}
