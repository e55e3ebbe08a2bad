import type { PointerEvent as Press, SyntheticEvent } from 'react'

/** Keeps an event from what lies around, and a right click also from the page's own menu. */
export const alone =
  <Caught extends SyntheticEvent>(act: (event: Caught) => unknown) =>
  (event: Caught) => {
    event.stopPropagation()
    if (event.type === 'contextmenu') event.preventDefault()
    act(event)
  }

type Events = Omit<DocumentEventMap & HTMLElementEventMap, keyof WindowEventMap> & WindowEventMap

/** Hears events of an element or the window until the answer is called. */
export function listen(
  target: EventTarget,
  listeners: { [Name in keyof Events]?: (event: Events[Name]) => void },
  options?: AddEventListenerOptions | boolean,
): () => void {
  const all = Object.entries(listeners) as [string, EventListener][]
  for (const [name, listener] of all) target.addEventListener(name, listener, options)
  return () => {
    for (const [name, listener] of all) target.removeEventListener(name, listener, options)
  }
}

/** Where the pointer is. */
export type Spot = Pick<PointerEvent, 'clientX' | 'clientY'>

/** A hand may tremble that far in a click. */
export const STILL_PX = 3

export const isStill = (from: Spot, at: Spot) =>
  Math.hypot(at.clientX - from.clientX, at.clientY - from.clientY) < STILL_PX

/** Follows a pressed pointer until its release, also where it leaves the element. A click that trembles moves nothing. */
export function holdPointer(
  pressed: Press,
  move: (at: Spot) => void,
  end = () => {},
  element = pressed.currentTarget,
): void {
  const { pointerId, clientX, clientY } = pressed
  let isMoving = false
  element.setPointerCapture(pointerId)
  const stop = listen(element, {
    pointermove(at) {
      isMoving ||= !isStill({ clientX, clientY }, at)
      if (isMoving) move(at)
    },
    lostpointercapture() {
      stop()
      end()
    },
  })
}

/** Calls when an element changes its size, and once at first, until the answer is called. */
export function whenResized(element: Element, measure: ResizeObserverCallback): () => void {
  const observer = new ResizeObserver(measure)
  observer.observe(element)
  return () => observer.disconnect()
}
