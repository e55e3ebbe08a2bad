import type { EditorAction } from '@/common/project'

/** A slider reports its last value a moment after the pointer was released. */
const SETTLE_MS = 60

let isHeld = false
let end: (() => void) | null = null

if (typeof window !== 'undefined') {
  addEventListener('pointerdown', () => (isHeld = true), true)
  for (const event of ['pointerup', 'pointercancel', 'blur'])
    addEventListener(
      event,
      () => {
        isHeld = false
        if (end) setTimeout(() => end?.(), SETTLE_MS)
      },
      true,
    )
}

/** Several actions as one step of undo; while the pointer is held, all edits of the drag are one. */
export function dispatchAsOneStep(
  dispatch: (action: EditorAction) => void,
  actions: readonly EditorAction[],
  actionType: string,
) {
  if (!end) {
    dispatch({ type: 'BEGIN_TRANSACTION', payload: { actionType } })
    end = () => {
      end = null
      dispatch({ type: 'END_TRANSACTION' })
    }
  }
  for (const action of actions) dispatch(action)
  if (!isHeld) end()
}
