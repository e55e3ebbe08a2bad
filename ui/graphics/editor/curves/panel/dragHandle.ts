import { type EditGesture, onEscape, trackPointerDrag } from '../../editing'

/** Follows a handle; all of it is one step of the history, and Escape takes it back. */
export function dragHandle(
  begin: (kind: string) => EditGesture,
  follow: (event: PointerEvent, coalesceKey: string) => void,
): void {
  let gesture: EditGesture | null = null
  const detach = trackPointerDrag(
    (event) => {
      if (!gesture) {
        gesture = begin('graph-ease')
        gesture.onEnd(letGo)
      }
      follow(event, gesture.key)
    },
    () => {
      letGo()
      gesture?.end()
    },
  )
  function letGo() {
    detach()
    ignoreEscape()
  }
  const ignoreEscape = onEscape(() => (gesture ? gesture.cancel() : letGo()))
}
