import { messageOf } from '@/common/basics'
import { type HomeProjectEntry, whileAtWork } from '@/ui/projects'
import { cloudProject } from '@/ui/shell/account'
import type { HomeToasts } from './toasts'

const loadCloud = () => import('@/ui/cloud')

/** The cloud's clients are large, and most copies of the application have no cloud. */
export const cloudConnected: Promise<void> = cloudProject
  ? loadCloud().then(({ connectCloud }) => connectCloud())
  : Promise.resolve()

const loading = new Set<string>()

/**
 * Brings a project that only the cloud has to this computer; answers its folder. Who clicks twice gets it once:
 * its media can take minutes.
 */
export async function fetchCloudProject(
  { id }: HomeProjectEntry,
  { show, dismiss }: Pick<HomeToasts, 'show' | 'dismiss'>,
): Promise<string | null> {
  if (loading.has(id)) return null
  loading.add(id)
  const notice = show('Projekt wird aus der Cloud geladen…', 'info', 0)
  try {
    const { cloudErrorText, openCloudProject } = await loadCloud()
    const answer = await whileAtWork(null, () => openCloudProject(id))
    if (!answer.success) {
      console.error('[Dashboard] Cloud project not loaded:', answer.error)
      const reason = cloudErrorText(answer.error)
      show(`Cloud-Projekt konnte nicht geladen werden: ${reason}`, 'error', 8000)
      return null
    }
    const { missing, projectPath } = answer
    if (missing.length > 0)
      show(`Noch nicht in der Cloud: ${missing.map((name) => `„${name}“`).join(', ')}`, 'warning', 8000)
    return projectPath
  } catch (error) {
    show(`Fehler beim Laden: ${messageOf(error)}`, 'error', 4000)
    return null
  } finally {
    loading.delete(id)
    dismiss(notice)
  }
}
