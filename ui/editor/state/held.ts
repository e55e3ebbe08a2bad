import { consume } from '@/ui/shell/kit'

/** A slider reports its last value a moment after the pointer was released, on a busy machine a longer one. */
const SETTLE_MS = 300

let isDown = false
let releasedAt = Number.NEGATIVE_INFINITY

function release() {
  isDown = false
  releasedAt = performance.now()
}

if (typeof window !== 'undefined') {
  addEventListener('pointerdown', () => void (isDown = true), true)
  addEventListener('pointerup', release, true)
  addEventListener('pointercancel', release, true)
  // Without the capture phase this is the window's own loss of focus.
  addEventListener('blur', release)
  // A right click in the middle of a drag would take away what is held.
  addEventListener('contextmenu', (event) => event.buttons & 1 && !event.ctrlKey && consume(event), true)
}

export const isPointerDown = () => isDown

/** Whether the user presses somewhere: what a drag changes is one step, however long it rests. */
export const isPointerHeld = () => isDown || performance.now() - releasedAt < SETTLE_MS
