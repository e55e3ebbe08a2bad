import type { EditorAction } from '@/common/editing'
import type { EditorContextValue } from '@/ui/editor/state'

/** Commands ask for a new place by an action; the clock has to follow it. */
export function seekingEdits({
  apply,
  dispatch,
  playhead,
}: Pick<EditorContextValue, 'apply' | 'dispatch' | 'playhead'>) {
  const follow = (action: EditorAction) => {
    if (action.type !== 'REQUEST_SEEK') return
    const time = typeof action.payload === 'number' ? action.payload : action.payload.time
    if (Number.isFinite(time)) playhead.seek(time)
  }
  return {
    dispatch(action: EditorAction) {
      follow(action)
      dispatch(action)
    },
    apply(actions: readonly EditorAction[]) {
      actions.forEach(follow)
      apply(actions)
    },
  }
}
