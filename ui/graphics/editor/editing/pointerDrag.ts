import { type EditGesture, onEscape } from './gesture'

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

/** Follows a drag that changes nothing before its end, which gets no event when Escape gives it up. */
export function trackPointerChoice(
  onMove: PointerCallback,
  onEnd: (release: PointerEvent | null) => void,
): void {
  const detach = trackPointerDrag(onMove, (event) => {
    ignoreEscape()
    onEnd(event.type === 'pointerup' ? event : null)
  })
  const ignoreEscape = onEscape(() => {
    detach()
    ignoreEscape()
    onEnd(null)
  })
}
