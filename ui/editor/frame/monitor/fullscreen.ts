import { createStore } from '@/common/store'
import { useStoreSelector } from '@/ui/editor/state'
import { isModalOpen, isPopoverOpen } from '@/ui/shell/kit'

/** One switch for the page: the top bar and the monitor turn the same picture large. */
const active = createStore(false)

function leaveOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || isModalOpen() || isPopoverOpen()) return
  // Nothing else may answer it, or the selection would be gone too.
  event.stopPropagation()
  exitPreviewFullscreen()
}

function enterPreviewFullscreen() {
  addEventListener('keydown', leaveOnEscape, true)
  // The search field opens behind the picture.
  addEventListener('zq:toggle-timeline-search', exitPreviewFullscreen)
  active.set(true)
}

export function exitPreviewFullscreen() {
  removeEventListener('keydown', leaveOnEscape, true)
  removeEventListener('zq:toggle-timeline-search', exitPreviewFullscreen)
  active.set(false)
}

export const isPreviewFullscreen = () => active.get()

export const usePreviewFullscreen = () => ({
  active: useStoreSelector(active),
  toggle: () => (active.get() ? exitPreviewFullscreen() : enterPreviewFullscreen()),
})
