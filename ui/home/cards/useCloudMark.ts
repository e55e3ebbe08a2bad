import { cloudCopies, cloudCopyOf, type HomeProjectEntry } from '@/ui/projects'
import { cloudProject } from '@/ui/shell/account'
import { useStoreSelector } from '@/ui/shell/store'

/** What a card says of the project's copy in the cloud; null when there is none. */
export function useCloudMark({ id, cloudOnly, cloudSynced }: HomeProjectEntry) {
  const isBehind = useStoreSelector(
    cloudCopies,
    () => cloudProject !== null && cloudCopyOf(id)?.kind === 'behind',
  )
  if (cloudOnly) return { icon: 'cloud', text: 'Cloud' }
  if (isBehind) return { icon: 'cloud_off', text: 'Nicht in der Cloud' }
  return cloudSynced ? { icon: 'cloud_done', text: 'Sync' } : null
}
