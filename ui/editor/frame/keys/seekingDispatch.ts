import type { EditorAction } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'

/** Commands ask for a new place by an action; the clock has to follow it. */
export const seekingDispatch =
  ({ dispatch, playhead }: Pick<EditorContextValue, 'dispatch' | 'playhead'>) =>
  (action: EditorAction) => {
    if (action.type === 'REQUEST_SEEK') {
      const time = typeof action.payload === 'number' ? action.payload : action.payload?.time
      if (Number.isFinite(time)) playhead.seek(time)
    }
    dispatch(action)
  }
