import type { SavedProject } from '@/ui/cloud'
import { cloudProject } from '@/ui/shell/account'

/** After a save; does nothing where the application has no cloud project. */
export async function syncToCloud(project: SavedProject): Promise<void> {
  if (!cloudProject) return
  try {
    const { syncSavedProject } = await import('@/ui/cloud')
    await syncSavedProject(project)
  } catch (error) {
    console.warn('[EditorLayout] Cloud sync skipped:', error)
  }
}
