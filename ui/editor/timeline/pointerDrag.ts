import { endingAll } from '@/common/store'
import { isStill, listen, onEscape } from '@/ui/shell/kit'
import { type DragPoint, type ScrollAxis, scrollAtEdge } from './edgeScroll'
import type { EditTransaction } from './transaction'

interface PointerDrag {
  /** Called at most once per animation frame, with the latest position. A hand that trembles in a click moves nothing. */
  move(point: DragPoint): void
  /** The press itself has moved something already: each pixel counts. */
  movesAtOnce?: boolean
  /** However it ends. */
  leave?(): void
  end?(hasMoved: boolean): void
  /** Makes Escape give the drag up; without it or edits Escape is left alone. */
  cancel?(): void
  /** Become one step with the release; Escape takes them back. */
  edits?: EditTransaction
  /** Scrolls on while the pointer is held at an edge of this area. */
  scrolls?: { area: HTMLElement | null; axis: ScrollAxis }
}

export type Press = DragPoint & { pointerId: number; button?: number }

/**
 * Follows a pressed pointer until its release. A release that the page never sees (a native drag, another
 * window in front) ends the drag too. Other buttons open menus. Answers how to leave it without an end.
 */
export function followPointer({ pointerId, button, clientX, clientY }: Press, drag: PointerDrag): () => void {
  if (button) return () => {}
  const pressed = { clientX, clientY }
  let pending: DragPoint | null = null
  let latest: DragPoint = pressed
  let frame = 0
  let isOver = false
  let isMoving = drag.movesAtOnce === true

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
    if (scrolled && !isOver) frame ||= requestAnimationFrame(flush)
  }
  const stop = () => {
    isOver = true
    stopListening()
    cancelAnimationFrame(frame)
  }
  const finish = () => {
    stop()
    if (pending) drag.move(pending)
    drag.leave?.()
    drag.edits?.end()
    drag.end?.(isMoving)
  }

  const ofThisPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) handle(event)
  }
  const hears = {
    pointermove: ofThisPointer((event) => {
      isMoving ||= !isStill(pressed, event)
      if (!isMoving) return
      pending = { clientX: event.clientX, clientY: event.clientY }
      frame ||= requestAnimationFrame(flush)
    }),
    pointerup: ofThisPointer((event) => {
      if (pending) pending = { clientX: event.clientX, clientY: event.clientY }
      finish()
    }),
    pointercancel: ofThisPointer(finish),
    dragstart: finish,
    blur: finish,
  }
  const giveUp = () => {
    stop()
    drag.leave?.()
    drag.edits?.rollBack()
    drag.cancel?.()
  }
  const ignoreEscape = drag.cancel || drag.edits ? onEscape(giveUp) : () => {}
  const stopListening = endingAll(listen(window, hears), ignoreEscape)
  return stop
}
