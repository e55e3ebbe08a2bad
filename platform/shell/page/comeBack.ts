/** A shorter trip of the pointer is none to another program. */
const AWAY_MS = 1000

/**
 * Our windows count as focused all the time, so that they go on drawing, and are never told that somebody comes back
 * to them from another program. The pointer tells.
 */
export function tellWhoComesBack() {
  let leftAt: number | null = null
  const options = { capture: true, passive: true }
  const isOutside = (event: MouseEvent) => event.relatedTarget === null
  addEventListener('mouseout', (event) => isOutside(event) && (leftAt = performance.now()), options)
  addEventListener(
    'mouseover',
    (event) => {
      if (leftAt === null || !isOutside(event)) return
      const wasAway = performance.now() - leftAt > AWAY_MS
      leftAt = null
      if (wasAway) dispatchEvent(new FocusEvent('focus'))
    },
    options,
  )
}
