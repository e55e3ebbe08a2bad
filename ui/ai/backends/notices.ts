import { startGpuFitNotices } from '@/ui/ai/generation'
import { globalToast } from '@/ui/shell/toast'

/** Tells the user, wherever they are, what the services behind the editor have to say. */
export function startBackendNotices(): () => void {
  return startGpuFitNotices({ toast: globalToast.warning })
}
