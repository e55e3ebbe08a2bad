import type { DesktopApi } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'

type CloudUse = Parameters<DesktopApi['usage']['recordFirebase']>[0]

let hasWarned = false
const usage = () => globalThis.desktopApi?.usage

/** Why this traffic may not be; nothing when it may. The user hears of the first refusal only. */
export async function checkCloudBudget(delta: CloudUse): Promise<string | null> {
  const answer = await usage()
    ?.checkFirebase(delta)
    .catch(() => null)
  if (!answer || answer.ok) return null
  if (!hasWarned)
    globalToast.warning(`Cloud-Sync pausiert — lokal wird weiter gespeichert. ${answer.message}`, 10_000)
  hasWarned = true
  return answer.message
}

export async function recordCloudUse(delta: CloudUse): Promise<void> {
  await usage()
    ?.recordFirebase(delta)
    .catch(() => {})
}
