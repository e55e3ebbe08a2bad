import type { EditOptions, EditorAction } from '@/common/editing'
import type { EditorContextValue } from '@/ui/editor/state'

/** Adds a clip and shows where it landed: behind others on its track, it may be far from the playhead. */
export function addInSight(
  { apply, getState, zoom }: Pick<EditorContextValue, 'apply' | 'getState' | 'zoom'>,
  actions: readonly EditorAction[],
  options?: EditOptions,
) {
  const allClips = () => getState().tracks.flatMap(({ clips }) => clips)
  const known = new Set(allClips().map(({ id }) => id))
  apply(actions, options)
  const added = allClips().find(({ id }) => !known.has(id))
  if (added) zoom.bringIntoView(added.start)
}
