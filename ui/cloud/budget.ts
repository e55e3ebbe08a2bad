/*
 * Asks the desktop host whether cloud traffic is allowed and tells it what was used. Without the
 * host's usage API nothing is refused or recorded.
 */
import type { DesktopApi } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'

type CloudUse = Parameters<DesktopApi['usage']['recordFirebase']>[0]

let hasWarned = false
const usage = () => globalThis.desktopApi?.usage

/** Why this traffic may not be; nothing when it may. */
export async function refusalOf(delta: CloudUse): Promise<string | null> {
  // A check that fails counts as a refusal, so an unreadable limit stops the traffic.
  const answer = await usage()
    ?.checkFirebase(delta)
    .catch(() => ({ ok: false as const, message: 'Das Monatslimit ist gerade nicht lesbar.' }))
  return !answer || answer.ok ? null : answer.message
}

/** Likewise; the user hears of the first refusal only. */
export async function checkCloudBudget(delta: CloudUse): Promise<string | null> {
  const refusal = await refusalOf(delta)
  if (refusal && !hasWarned)
    globalToast.warning(`Cloud-Sync pausiert — lokal wird weiter gespeichert. ${refusal}`, 10_000)
  hasWarned ||= refusal !== null
  return refusal
}

export async function recordCloudUse(delta: CloudUse): Promise<void> {
  // The traffic has already happened, so a failed record must not fail its caller.
  await usage()
    ?.recordFirebase(delta)
    .catch(() => {})
}
