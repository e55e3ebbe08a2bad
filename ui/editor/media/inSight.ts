import type { EditOptions, EditorAction } from '@/common/editing'
import { type EditorContextValue, isPointerDown } from '@/ui/editor/state'
import { isTypingTarget } from '@/ui/shell/kit'

/** For what takes its time: whoever has chosen something else, drags or types when it arrives goes on there. */
export function meantUntilBusy({ getState }: Pick<EditorContextValue, 'getState'>) {
  const { selectedClipIds } = getState()
  const isBusy = () => isPointerDown() || isTypingTarget(document.activeElement)
  return () => getState().selectedClipIds === selectedClipIds && !isBusy()
}

/** Adds a clip and shows where it landed: behind others on its track, it may be far from the playhead. */
export function addInSight(
  { apply, getState, inOneStep, zoom }: Pick<EditorContextValue, 'apply' | 'getState' | 'inOneStep' | 'zoom'>,
  actions: readonly EditorAction[],
  options?: EditOptions,
  /** Whether the next keys mean it. */
  isMeant = true,
) {
  const allClips = () => getState().tracks.flatMap(({ clips }) => clips)
  const known = new Set(allClips().map(({ id }) => id))
  inOneStep(() => {
    apply(actions)
    const added = allClips().find(({ id }) => !known.has(id))
    if (!added) return
    zoom.bringIntoView(added.start)
    if (isMeant) apply([{ type: 'SELECT_CLIP', payload: added.id }])
  }, options)
}
