/*
 * Joins three sources into a single readable store: a small store of its own, four members of the
 * history and the layout's current value. Reading rebuilds the record from all three and
 * subscribing listens to all three, while writing through change reaches only the own part.
 */
import { pick } from '@/common/basics'
import type { EditorHistory } from '@/common/editing'
import { createStore, listenToAll, type ReadableStore, shallowEqual } from '@/common/store'
import type { EditorView } from '@/ui/editor/state'
import type { LayoutStore } from '../layout/layoutStore'

type OwnView = Pick<
  EditorView,
  | 'projectId'
  | 'currentProjectPath'
  | 'projectManifest'
  | 'rightPanelTab'
  | 'inspectorRequest'
  | 'editingSmartBin'
>

/** One record of what the window shows beside the state; a new one only when a member changed. */
export function createViewStore(history: EditorHistory, layout: LayoutStore) {
  const own = createStore<OwnView>({
    projectId: undefined,
    currentProjectPath: null,
    projectManifest: null,
    rightPanelTab: 'inspector',
    inspectorRequest: null,
    editingSmartBin: null,
  })
  const read = (): EditorView => ({
    ...own.get(),
    ...pick(history, ['canUndo', 'canRedo', 'historyStack', 'currentHistoryIndex']),
    currentLayout: layout.currentLayout,
  })
  let current = read()
  const view: ReadableStore<EditorView> = {
    get() {
      const next = read()
      // read() builds a fresh object on each call, so the previous one is handed out as long as
      // the members are equal. Otherwise a reader that compares by identity would see a change on
      // every get.
      if (!shallowEqual(current, next)) current = next
      return current
    },
    subscribe: listenToAll(own.subscribe, history.subscribe, layout.store.subscribe),
  }
  return { view, change: (partial: Partial<OwnView>) => own.set((last) => ({ ...last, ...partial })) }
}
