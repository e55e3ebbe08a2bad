import type { KeyboardEvent as KeyPress, PointerEvent as Press, SyntheticEvent } from 'react'
import type { Point } from '@/common/project'
import { endingAll } from '@/common/store'

/** Takes an event: neither the browser nor what lies around does anything more with it. */
export function consume(event: Pick<Event, 'preventDefault' | 'stopPropagation'>): void {
  event.preventDefault()
  event.stopPropagation()
}

/** Keeps an event from what lies around, and a right click also from the page's own menu. */
export const alone =
  <Caught extends SyntheticEvent>(act: (event: Caught) => unknown) =>
  (event: Caught) => {
    event.stopPropagation()
    if (event.type === 'contextmenu') event.preventDefault()
    act(event)
  }

/** Entf takes away what has the focus, and no clip that is still chosen. */
export const goesByKey = (remove: () => unknown) => ({
  'data-owns-keys': 'Delete Backspace',
  onKeyDown(event: KeyPress) {
    if (event.key === 'Delete' || event.key === 'Backspace') alone(remove)(event)
  },
})

/** Where the arrow keys lead on the screen. */
export const ARROWS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** How things scroll into view: at once where people, or their system, want less movement. */
export const scrollsBy = (): ScrollBehavior =>
  document.querySelector('[data-still]') || matchMedia('(prefers-reduced-motion: reduce)').matches
    ? 'instant'
    : 'smooth'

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

/** How much a wheel enlarges in whole steps, which fine screens tell as smaller ones; a pinch follows the fingers. */
export const wheelZoom = (delta: number, step = 1.15): number =>
  Math.abs(delta) < 30 ? Math.exp(-delta / 100) : step ** (Math.round(-delta / 100) || -Math.sign(delta))

/** Where the pointer is. */
export type Spot = Pick<PointerEvent, 'clientX' | 'clientY'>

/** A hand may tremble that far in a click. */
export const STILL_PX = 3

export const isStill = (from: Spot, at: Spot) =>
  Math.hypot(at.clientX - from.clientX, at.clientY - from.clientY) < STILL_PX

const held = new Set<unknown>()
/** Whether Escape gives up what is dragged. */
export const isPointerHeld = () => held.size > 0

/** Calls when Escape is pressed, which nobody else hears then; what it returns ends that. */
export function onEscape(takeBack: () => void): () => void {
  const swallow = (event: KeyboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const press = (event: KeyboardEvent) => {
    // Neither what is dragged nor what it belongs to can go meanwhile.
    if (/^(Delete|Backspace)$/.test(event.key)) swallow(event)
    if (event.key !== 'Escape') return
    swallow(event)
    takeBack()
    // Held on, it is still the same press.
    const keydown = (next: KeyboardEvent) => (next.repeat ? swallow(next) : stop())
    const stop = listen(window, { keydown, keyup: () => stop() }, { capture: true })
  }
  held.add(press)
  return endingAll(listen(window, { keydown: press }, { capture: true }), () => held.delete(press))
}

/**
 * Follows a pressed pointer until its release, also where it leaves the element, or until Escape, which puts it back. A
 * click that trembles moves nothing.
 */
export function holdPointer(
  pressed: Press,
  move: (at: Spot) => void,
  end: (isGivenUp: boolean) => void = () => {},
  element = pressed.currentTarget,
): void {
  let isMoving = false
  element.setPointerCapture(pressed.pointerId)
  const over = (isGivenUp: boolean) => () => {
    stop()
    if (isGivenUp && isMoving) move(pressed)
    end(isGivenUp)
  }
  const pointermove = (at: PointerEvent) => {
    isMoving ||= !isStill(pressed, at)
    if (isMoving) move(at)
  }
  // An element that has gone loses the pointer at the window.
  const ends = listen(window, { lostpointercapture: over(false) })
  const stop = endingAll(listen(element, { pointermove }), ends, onEscape(over(true)))
}

/** Keeps letters and Space from everybody: playing, or another tool, would take what is dragged out of the hand. */
export const holdLetters = (): (() => void) => {
  const keydown = (event: KeyboardEvent) => {
    if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) consume(event)
  }
  return listen(window, { keydown }, true)
}

/** While something below an element holds the pointer, Escape takes that back, as a touch that breaks off does. */
export function giveUpOnEscape({ target, pointerId }: Press): void {
  const over = () => stop()
  const giveUp = () => target.dispatchEvent(new PointerEvent('pointercancel', { pointerId, bubbles: true }))
  const hears = { pointerup: over, pointercancel: over, lostpointercapture: over }
  const stop = endingAll(listen(window, hears, true), holdLetters(), onEscape(giveUp))
}

/** Calls when an element changes its size, and once at first, until the answer is called. */
export function whenResized(element: Element, measure: ResizeObserverCallback): () => void {
  const observer = new ResizeObserver(measure)
  observer.observe(element)
  return () => observer.disconnect()
}
