/*
 * Bridges the time in which the ComfyUI server is down. A step that fails as unreachable leads to
 * a loop that asks the host for the server's status and probes it, starts it once if it stays
 * down, and then the step runs again. This works only for the default server that the host
 * manages; for another one there is no status, and the wait ends at once.
 */
import type { DesktopApi } from '@/host/bridge'
import { type StageListener, sayWaiting } from '../lane'
import { isDefaultActive } from './bases'
import { probe } from './probe'
import { isUnreachable, unreachable } from './request'

export const SERVER_BACK_TIMEOUT_MS = 180_000
const POLL_MS = 2000
const notThere = (address: string) =>
  `Es antwortet nicht unter ${address} und ist auf diesem Computer nicht eingerichtet. Wähle ein Modell eines Dienstes, oder installiere ComfyUI und nenne seinen Ordner in den Einstellungen unter „KI“.`
/** So long a server may be down before it is started again. */
const RESTART_AFTER_MS = 10_000

type ServerStatus = Partial<Awaited<ReturnType<DesktopApi['comfy']['status']>>> & { installed?: boolean }

interface WaitOptions {
  status?: () => Promise<ServerStatus | null | undefined>
  /**
   * Undefined uses the host's start, null forbids starting.
   */
  start?: (() => Promise<unknown>) | null
  probeServer?: () => Promise<{ ok: boolean }>
  timeoutMs?: number
  wait?: () => Promise<unknown>
  onEvent?: StageListener
}

const hostServer = async () => ((await isDefaultActive()) ? globalThis.desktopApi?.comfy : undefined)

/** True when the server answers again; one that stays down is started once. */
export async function waitForServerBack({
  status = async () => (await hostServer())?.status(),
  start,
  probeServer = probe,
  timeoutMs = SERVER_BACK_TIMEOUT_MS,
  wait = () => new Promise((resolve) => setTimeout(resolve, POLL_MS)),
  onEvent,
}: WaitOptions = {}): Promise<boolean> {
  const host = start === undefined ? await hostServer() : undefined
  const startServer = start ?? (host && (() => host.start()))
  const begin = performance.now()
  // Once a start was seen, by the host or from here, the loop only waits and does not start
  // another.
  let sawStart = false
  let hasRestarted = false
  while (performance.now() - begin < timeoutMs) {
    const now = await status().catch(() => null)
    // Without a status nobody can tell whether the server will return.
    if (!now) return false
    if (now.starting) sawStart = true
    // A running process may not answer yet, so the probe must succeed too.
    if (now.running && (await probeServer()).ok) return true
    // Compared with false on purpose: undefined means unknown and keeps waiting.
    if (now.installed === false && !now.running && !now.starting) return false
    // With a round about every 2 s, a server that is down from the outset is started after roughly
    // 10 s.
    if (!now.starting && !now.running && !sawStart && performance.now() - begin >= RESTART_AFTER_MS) {
      if (hasRestarted || !startServer) return false
      sayWaiting('ComfyUI wurde beendet — wird neu gestartet…', onEvent)
      hasRestarted = true
      sawStart = true
      await startServer().catch(() => {})
      continue
    }
    await wait()
  }
  return false
}

/** Does a step once more when the server was away and came back. */
export async function retryAfterServerBack<Value>(
  step: () => Promise<Value>,
  onEvent?: StageListener,
): Promise<Value> {
  try {
    return await step()
  } catch (error) {
    // Other errors, such as a rejected graph, would not be cured by waiting.
    if (!isUnreachable(error)) throw error
    sayWaiting('ComfyUI antwortet nicht — wartet auf den Neustart…', onEvent)
    if (!(await waitForServerBack({ onEvent }))) {
      const server = await (await hostServer())?.status().catch(() => null)
      throw server && !server.installed && !server.running ? unreachable(notThere(server.baseUrl)) : error
    }
    // A second failure goes to the caller as it is.
    return step()
  }
}

export type AttentionMode = 'sage' | 'pytorch'

/** Has the host restart its server in the mode that the next job needs. */
export async function ensureAttentionMode(mode?: AttentionMode): Promise<void> {
  // A failed switch is swallowed, and the job goes on in the mode the server has.
  if (mode) await (await hostServer())?.ensureAttention(mode).catch(() => {})
}
