import { succeeds, within } from '@/common/async'
import { messageOf, withoutSlashes } from '@/common/basics'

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

export const failedProbe = (code: ProbeCode, reason: string, raw?: unknown): Probe => ({
  ok: false,
  code,
  reason,
  raw,
})

export interface Answer {
  status: number
  text: string
}

export const isOk = ({ status }: Answer) => status >= 200 && status < 300

/** Ends with the caller, or when nobody answers for a while. */
export const soon = (signal?: AbortSignal): AbortSignal => within(TIMEOUT_MS, signal)

export const ask = (address: string, init: RequestInit = {}) =>
  fetch(address, { ...init, signal: soon(init.signal ?? undefined) })

interface Backend {
  baseUrl: string
  hasKey: boolean
  /** Asks an address of it with its key; fails when nobody answers. */
  ask(address: string): Promise<Answer>
  /** What whoever sets them up calls the two. */
  settings: { baseUrl: string; apiKey: string }
}

function lacking({ baseUrl, hasKey, settings }: Backend): string | null {
  const names = [...(baseUrl ? [] : [settings.baseUrl]), ...(hasKey ? [] : [settings.apiKey])]
  return names.length > 0 ? `${names.join(' und ')} nicht gesetzt (.env).` : null
}

/** Asks a backend with its key whether it is well, at the two addresses where such servers say so. */
export async function probeWithKey(backend: Backend): Promise<Probe> {
  const missing = lacking(backend)
  if (missing) return failedProbe('unconfigured', missing)
  const { baseUrl, settings } = backend
  let silence: Probe | undefined
  let lastStatus: number | undefined
  let lastBody: string | undefined
  for (const path of ['/health', '/v1/models']) {
    const address = withoutSlashes(baseUrl) + path
    let answer: Answer
    try {
      answer = await backend.ask(address)
    } catch (error) {
      const { name } = error as Error
      const reason =
        name === 'TimeoutError' ? `Timeout (>${TIMEOUT_MS} ms) — Host nicht erreichbar.` : messageOf(error)
      silence = failedProbe('unreachable', reason, { address, error: messageOf(error), errorName: name })
      lastStatus = undefined
      continue
    }
    const { status } = answer
    if (isOk(answer)) return { ok: true, code: null, reason: null, raw: { address, status } }
    const body = answer.text.slice(0, MOST_OF_BODY) || undefined
    if (status === 401 || status === 403)
      return failedProbe(
        'auth',
        `Auth fehlgeschlagen (${status}) — ${settings.apiKey} ist vermutlich falsch.`,
        { address, status, body },
      )
    if (status !== 404 && status !== 405)
      return failedProbe('http', `Server-Fehler ${status} bei ${address}.`, { address, status, body })
    lastStatus = status
    lastBody = body
  }
  if (lastStatus === undefined) return silence!
  return failedProbe('http', `Kein passender Health-Endpoint (letzter Status ${lastStatus}).`, {
    lastStatus,
    lastBody,
  })
}

/** Whether anything answers there, also what this page may not read. */
export const answersAtAll = (baseUrl: string): Promise<boolean> =>
  succeeds(ask(`${withoutSlashes(baseUrl)}/health`, { mode: 'no-cors' }))
