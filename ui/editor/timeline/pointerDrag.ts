import { type DragPoint, type ScrollAxis, scrollAtEdge } from './edgeScroll'

interface PointerDrag {
  /** Called at most once per animation frame, with the latest position. */
  move(point: DragPoint): void
  end?(): void
  /** Makes Escape give the drag up; without it Escape is left alone. */
  cancel?(): void
  /** Scrolls on while the pointer is held at an edge of this area. */
  scrolls?: { area: HTMLElement | null; axis: ScrollAxis }
}

export type Press = DragPoint & { pointerId: number }

/**
 * Follows a pressed pointer until its release. A release that the page never sees (a native drag, another
 * window in front) ends the drag too. Answers how to leave it without an end.
 */
export function followPointer({ pointerId, clientX, clientY }: Press, drag: PointerDrag): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const pressed = { clientX, clientY }
  let pending: DragPoint | null = null
  let latest: DragPoint = pressed
  let frame = 0

  const scroll = () => {
    const { area, axis } = drag.scrolls ?? {}
    return Boolean(area && axis && scrollAtEdge(area, axis, latest, pressed))
  }
  const flush = () => {
    frame = 0
    if (pending) latest = pending
    const scrolled = scroll()
    if (!pending && !scrolled) return
    pending = null
    drag.move(latest)
    if (scrolled && !signal.aborted) frame ||= requestAnimationFrame(flush)
  }
  const stop = () => {
    listeners.abort()
    cancelAnimationFrame(frame)
  }
  const finish = () => {
    stop()
    if (pending) drag.move(pending)
    drag.end?.()
  }

  const ofThisPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) handle(event)
  }
  const follow = ofThisPointer((event) => {
    pending = { clientX: event.clientX, clientY: event.clientY }
    frame ||= requestAnimationFrame(flush)
  })
  window.addEventListener('pointermove', follow, { signal })
  window.addEventListener(
    'pointerup',
    ofThisPointer((event) => {
      if (pending) pending = { clientX: event.clientX, clientY: event.clientY }
      finish()
    }),
    { signal },
  )
  window.addEventListener('pointercancel', ofThisPointer(finish), { signal })
  window.addEventListener('dragstart', finish, { signal })
  window.addEventListener('blur', finish, { signal })
  if (drag.cancel) {
    window.addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        event.stopImmediatePropagation()
        stop()
        drag.cancel?.()
      },
      { signal, capture: true },
    )
  }
  return stop
}
