import type { EditorFeature } from '@/ui/editor/features'
import { cloudProject } from '@/ui/shell/account'

/** Sends each saved state to the cloud, where the application has a cloud project. */
export const cloudFeature: EditorFeature = {
  id: 'cloud',
  async saved(project) {
    if (!cloudProject) return
    try {
      const { syncSavedProject } = await import('./sync')
      await syncSavedProject(project)
    } catch (error) {
      console.warn('[EditorLayout] Cloud sync skipped:', error)
    }
  },
}
