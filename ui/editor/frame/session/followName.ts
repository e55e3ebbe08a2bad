import type { EditorHistory } from '@/common/editing'
import { PROJECT_RENAMED_EVENT } from '@/ui/projects'
import type { createViewStore } from './view'

type ViewStore = ReturnType<typeof createViewStore>

/** Runs give titles to open projects, too. One that the user has typed since stays. */
export function followName({ absorb }: EditorHistory, { view, change }: ViewStore): () => void {
  const onRenamed = ({ detail }: WindowEventMap[typeof PROJECT_RENAMED_EVENT]) => {
    const { currentProjectPath, projectManifest } = view.get()
    if (!projectManifest || detail.projectPath !== currentProjectPath) return
    const { name } = detail
    const former = projectManifest.name
    change({ projectManifest: { ...projectManifest, name } })
    absorb((state) => (state.projectName === former ? { ...state, projectName: name } : state))
  }
  addEventListener(PROJECT_RENAMED_EVENT, onRenamed)
  return () => removeEventListener(PROJECT_RENAMED_EVENT, onRenamed)
}
