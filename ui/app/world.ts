import { provideWorld } from '@/making/world'
import { loadExportQueue } from '@/ui/export'
import { decodePicture, readMedium } from '@/ui/pictures'
import { accountHome, authApiBaseUrl, authService, isAuthApiAnnounced } from '@/ui/shell/account'
import { globalToast } from '@/ui/shell/toast'

/** The backend of this machine may still start, or have ended; nobody else gets the user's work. */
async function accountAddress(): Promise<string> {
  if (accountHome !== 'local' || (await isAuthApiAnnounced())) return authApiBaseUrl()
  const status = await globalThis.desktopApi?.zqapi.start()
  if (!status?.baseUrl) throw new Error(status?.error ?? 'the account backend does not run')
  return status.baseUrl
}

/** Lends the page to what makes films without one. */
export const lendPage = () =>
  provideWorld({
    messages: globalToast,
    media: {
      read: readMedium,
      decode: decodePicture,
    },
    projects: {
      async retitle({ path, id, name }, title) {
        const { retitleProject } = await import('@/ui/projects')
        const answer = await retitleProject({ projectPath: path, projectId: id, currentName: name, title })
        return answer.success && !answer.skipped ? answer.name : null
      },
    },
    films: {
      make: async (order, watch) => (await loadExportQueue()).exportInQueue(order, watch),
    },
    account: { token: () => authService.getAccessToken(), address: accountAddress },
  })
