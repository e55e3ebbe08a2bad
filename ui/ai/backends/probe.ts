/*
 * Asks over HTTP whether a backend is well and turns the outcome into a code, a German reason and
 * raw details. probeWithKey checks the settings first, then tries two addresses in order until one
 * answer settles the matter. answersAtAll is content with a response of whatever kind.
 */
import { messageOf } from '@/common/basics'

const TIMEOUT_MS = 4000
const MOST_OF_BODY = 4000

type ProbeCode = 'unconfigured' | 'auth' | 'http' | 'unreachable'

export interface ProbeRecord {
  ok: boolean
  code: ProbeCode | null
  /** For the user. */
  reason: string | null
  label: string
  /** What was tried, for whoever looks for the cause. */
  raw?: unknown
}

export type Probe = Omit<ProbeRecord, 'label'>

/**
 * Lets a path that begins with a slash be appended without doubling it.
 */
export const withoutSlashes = (address: string): string => address.replace(/\/+$/, '')
export const failedProbe = (code: ProbeCode, reason: string, raw?: unknown): Probe => ({
  ok: false,
  code,
  reason,
  raw,
})

/**
 * A signal from the caller replaces the time limit; the two aren't combined.
 */
export const ask = (address: string, init: RequestInit = {}) =>
  fetch(address, { ...init, signal: init.signal ?? AbortSignal.timeout(TIMEOUT_MS) })

/**
 * An empty or unreadable body becomes undefined.
 */
const bodyOf = async (response: Response) =>
  (await response.text().catch(() => '')).slice(0, MOST_OF_BODY) || undefined

interface Backend {
  baseUrl: string
  apiKey: string
  /** What whoever sets them up calls the two. */
  settings: { baseUrl: string; apiKey: string }
}

function lacking({ baseUrl, apiKey, settings }: Backend): string | null {
  const names = [...(baseUrl ? [] : [settings.baseUrl]), ...(apiKey ? [] : [settings.apiKey])]
  return names.length > 0 ? `${names.join(' und ')} nicht gesetzt (.env).` : null
}

/** Asks a backend with its key whether it is well, at the two addresses where such servers say so. */
export async function probeWithKey(backend: Backend): Promise<Probe> {
  const missing = lacking(backend)
  if (missing) return failedProbe('unconfigured', missing)
  const { baseUrl, apiKey, settings } = backend
  // Holds the last network failure, reported only if neither address gives a status.
  let silence: Probe | undefined
  let lastStatus: number | undefined
  let lastBody: string | undefined
  for (const path of ['/health', '/v1/models']) {
    const address = withoutSlashes(baseUrl) + path
    let response: Response
    try {
      response = await ask(address, { headers: { Authorization: `Bearer ${apiKey}` } })
    } catch (error) {
      const { name } = error as Error
      const reason =
        name === 'TimeoutError' ? `Timeout (>${TIMEOUT_MS} ms) — Host nicht erreichbar.` : messageOf(error)
      silence = failedProbe('unreachable', reason, { address, error: messageOf(error), errorName: name })
      // Silence at the first address doesn't settle it, so two timeouts can take about 8 seconds.
      continue
    }
    const { status, ok } = response
    if (ok) {
      // Only the status matters, so the body is dropped unread and doesn't hold the connection.
      await response.body?.cancel()
      return { ok: true, code: null, reason: null, raw: { address, status } }
    }
    const body = await bodyOf(response)
    // The server is there but refuses the key; the other address isn't tried.
    if (status === 401 || status === 403)
      return failedProbe(
        'auth',
        `Auth fehlgeschlagen (${status}) — ${settings.apiKey} ist vermutlich falsch.`,
        { address, status, body },
      )
    // 404 and 405 only mean that this address isn't offered, so the loop goes on. Other failures
    // end it at once.
    if (status !== 404 && status !== 405)
      return failedProbe('http', `Server-Fehler ${status} bei ${address}.`, { address, status, body })
    lastStatus = status
    lastBody = body
  }
  // Without a remembered status both requests threw, so silence is set. A 404 from one address
  // outweighs silence at the other.
  if (lastStatus === undefined) return silence!
  return failedProbe('http', `Kein passender Health-Endpoint (letzter Status ${lastStatus}).`, {
    lastStatus,
    lastBody,
  })
}

/** Whether anything answers there, also what this page may not read. */
export const answersAtAll = (baseUrl: string): Promise<boolean> =>
  ask(`${withoutSlashes(baseUrl)}/health`, { mode: 'no-cors' }).then(
    () => true,
    () => false,
  )
