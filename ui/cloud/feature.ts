/*
 * Sends each state the editor has saved on to the cloud, loading the sync code on the first save
 * that needs it.
 */
import type { EditorFeature } from '@/ui/editor/features'
import { setCloudCopy } from '@/ui/projects'
import { cloudProject } from '@/ui/shell/account'
import { CloudState } from './CloudState'
import { cloudReason } from './inWords'

/** Sends each saved state to the cloud, where the application has a cloud project. */
export const cloudFeature: EditorFeature = {
  id: 'cloud',
  SaveNote: cloudProject ? CloudState : undefined,
  async saved(project) {
    if (!cloudProject) return
    try {
      const { syncSavedProject } = await import('./sync')
      await syncSavedProject(project)
    } catch (error) {
      console.warn('[EditorLayout] Cloud sync skipped:', error)
      // The error ends here, so a failed sync leaves the save itself untouched and shows as a copy
      // that is behind.
      setCloudCopy(project.projectId, { kind: 'behind', reason: cloudReason(error) })
    }
  },
}
