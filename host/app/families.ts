import { registerCoverHandlers } from '@/host/covers'
import { registerDownloadHandlers } from '@/host/downloads'
import { registerMediaHandlers } from '@/host/media-handlers'
import { registerProjectHandlers } from '@/host/projects/handlers'

export interface HandlerFamily {
  /** Names the family when it fails to register. */
  label: string
  register(): void | Promise<void>
}

/** Who answers the pages' requests, in the order of registration. A later answer to one request wins. */
export const handlerFamilies: HandlerFamily[] = [
  { label: 'project', register: registerProjectHandlers },
  { label: 'cover', register: registerCoverHandlers },
  { label: 'download', register: registerDownloadHandlers },
  { label: 'media', register: registerMediaHandlers },
]

/** One family that fails costs one feature, never the others. */
export async function registerFamilies(families = handlerFamilies) {
  for (const { label, register } of families) {
    try {
      await register()
    } catch (error) {
      console.error(`[Main] ${label} handlers failed to register:`, error)
    }
  }
}
