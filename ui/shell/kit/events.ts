import type { SyntheticEvent } from 'react'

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
