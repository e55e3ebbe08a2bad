import { endingAll } from '@/common/store'
import { holdLetters, isStill, listen, onEscape } from '@/ui/shell/kit'
import type { EditGesture } from './gesture'

type PointerCallback = (event: PointerEvent) => void

/** Follows a pressed pointer until it is released, also outside of the panel. Answers what lets go of it. */
export function trackPointerDrag(onMove: PointerCallback, onEnd?: PointerCallback): () => void {
  const release = (event: PointerEvent) => {
    detach()
    onEnd?.(event)
  }
  // Let go over another window, the page hears of no release.
  const blur = () => release(new PointerEvent('pointercancel'))
  const detach = listen(window, { pointermove: onMove, pointerup: release, pointercancel: release, blur })
  return detach
}

/** Follows a drag that changes nothing before its end, which gets no event when Escape gives it up. */
export function trackPointerChoice(onMove: PointerCallback, onEnd: (release: PointerEvent | null) => void) {
  const end = (release: PointerEvent | null) => {
    detach()
    letGoOfKeys()
    onEnd(release)
  }
  const detach = trackPointerDrag(onMove, (event) => end(event.type === 'pointerup' ? event : null))
  const letGoOfKeys = endingAll(
    holdLetters(),
    onEscape(() => end(null)),
  )
}

/**
 * Follows a drag that is one step of the history: it begins when a move first asks for its gesture, and Escape takes all
 * of it back.
 */
export function trackEditDrag(
  begin: () => EditGesture,
  onMove: (event: PointerEvent, gesture: () => EditGesture) => void,
  onEnd?: (event: PointerEvent, gesture: () => EditGesture) => void,
): void {
  let begun: EditGesture | null = null
  const gesture = () => {
    if (!begun) {
      begun = begin()
      begun.onEnd(letGo)
    }
    return begun
  }
  const release = (event: PointerEvent) => {
    letGo()
    onEnd?.(event, gesture)
    begun?.end()
  }
  const letGo: () => void = endingAll(
    trackPointerDrag((event) => onMove(event, gesture), release),
    onEscape(() => (begun ? begun.cancel() : letGo())),
  )
}

/** The same from the first move on that is one. */
export function trackRealDrag(
  press: { clientX: number; clientY: number },
  begin: () => EditGesture,
  onMove: (event: PointerEvent, coalesceKey: string) => void,
): void {
  let isReal = false
  trackEditDrag(begin, (event, gesture) => {
    isReal ||= !isStill(press, event)
    if (isReal) onMove(event, gesture().key)
  })
}
