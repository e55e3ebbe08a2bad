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
