import { cloudCopies, cloudCopyOf, type HomeProjectEntry } from '@/ui/projects'
import { cloudProject } from '@/ui/shell/account'
import { useStoreSelector } from '@/ui/shell/store'

/** What a card says of the project's copy in the cloud; null when there is none. */
export function useCloudMark({ id, cloudOnly, cloudSynced }: HomeProjectEntry) {
  const kind = useStoreSelector(cloudCopies, () => (cloudProject ? cloudCopyOf(id)?.kind : undefined))
  if (cloudOnly) return { icon: 'cloud', text: 'Cloud' }
  if (kind === 'newer') return { icon: 'cloud_sync', text: 'Neuer in der Cloud' }
  if (kind === 'behind') return { icon: 'cloud_off', text: 'Nicht in der Cloud' }
  return cloudSynced ? { icon: 'cloud_done', text: 'Sync' } : null
}
