import type { EditorAction } from '@/common/project'

/** A slider reports its last value a moment after the pointer was released. */
const SETTLE_MS = 60

let isHeld = false
let end: (() => void) | null = null

function release() {
  isHeld = false
  if (end) setTimeout(() => !isHeld && end?.(), SETTLE_MS)
}

if (typeof window !== 'undefined') {
  addEventListener(
    'pointerdown',
    () => {
      end?.()
      isHeld = true
    },
    true,
  )
  addEventListener('pointerup', release, true)
  addEventListener('pointercancel', release, true)
  // Without the capture phase this is the window's own loss of focus.
  addEventListener('blur', release)
}

/**
 * Several actions as one step of undo; while the pointer is held, all edits of the drag are one. `atEnd` belongs to
 * the step too, but would be wrong on the way.
 */
export function dispatchAsOneStep(
  dispatch: (action: EditorAction) => void,
  actions: readonly EditorAction[],
  actionType: string,
  atEnd?: EditorAction,
) {
  if (!end) {
    dispatch({ type: 'BEGIN_TRANSACTION', payload: { actionType } })
    end = () => {
      end = null
      if (atEnd) dispatch(atEnd)
      dispatch({ type: 'END_TRANSACTION' })
    }
  }
  for (const action of actions) dispatch(action)
  if (!isHeld) end()
}
