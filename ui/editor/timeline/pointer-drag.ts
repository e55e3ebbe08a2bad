export interface DragPoint {
  clientX: number
  clientY: number
}

export interface PointerDrag {
  /** Called at most once per animation frame, with the latest position. */
  move(point: DragPoint): void
  end?(): void
  /** Makes Escape give the drag up; without it Escape is left alone. */
  cancel?(): void
}

/**
 * Follows a pressed pointer until its release. A release that the page never sees (a native drag, another
 * window in front) ends the drag too. Answers how to leave it without an end.
 */
export function followPointer(pointerId: number, drag: PointerDrag): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  let pending: DragPoint | null = null
  let frame = 0

  const flush = () => {
    frame = 0
    const point = pending
    pending = null
    if (point) drag.move(point)
  }
  const stop = () => {
    listeners.abort()
    cancelAnimationFrame(frame)
  }
  const finish = () => {
    stop()
    flush()
    drag.end?.()
  }

  const ofThisPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) handle(event)
  }
  const follow = ofThisPointer(({ clientX, clientY }) => {
    pending = { clientX, clientY }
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
