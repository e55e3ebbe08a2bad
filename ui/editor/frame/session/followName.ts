import type { EditorHistory } from '@/common/editing'
import { PROJECT_RENAMED_EVENT } from '@/ui/projects'
import type { createViewStore } from './view'

type ViewStore = ReturnType<typeof createViewStore>

/** Runs give titles to open projects, too. One that the user has typed since stays, and so does what it was before. */
export function followName({ absorb, getState }: EditorHistory, { view, change }: ViewStore): () => void {
  const onRenamed = ({ detail }: WindowEventMap[typeof PROJECT_RENAMED_EVENT]) => {
    const { currentProjectPath, projectManifest } = view.get()
    if (!projectManifest || detail.projectPath !== currentProjectPath) return
    const { name } = detail
    const former = projectManifest.name
    change({ projectManifest: { ...projectManifest, name } })
    if (getState().projectName === former)
      absorb((state) => (state.projectName === former ? { ...state, projectName: name } : state))
  }
  addEventListener(PROJECT_RENAMED_EVENT, onRenamed)
  return () => removeEventListener(PROJECT_RENAMED_EVENT, onRenamed)
}
