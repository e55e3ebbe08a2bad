import http from 'node:http'
import https from 'node:https'
import { codeOf, messageOf } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'

const SILENCE_MS = 4000
const SETTING = 'VITE_DUZ_BASE_URL'

interface Facts {
  status: number | null
  base_url?: string
  target?: 'app' | 'gateway'
  embedded_running?: boolean
}

type BackendHealth =
  | (Facts & { ok: true; code: null; reason: null })
  | (Facts & { ok: false; code: 'unconfigured' | 'http' | 'unreachable'; reason: string })

type BaseUrl = () => string | null | undefined | Promise<string | null | undefined>

/** The backend that the editor itself runs, once there is one; its port changes with every start. */
let embeddedBaseUrl: BaseUrl = () => null

export function connectEmbeddedBackend(baseUrl: BaseUrl) {
  embeddedBaseUrl = baseUrl
}

const trimmed = (address: string | null | undefined) => (address ?? '').trim().replace(/\/+$/, '')

const FOR_GATEWAY =
  ' DUZ läuft zwar lokal (eingebettet), aber die Pro-Pipeline braucht DUZ unter dieser Adresse — das Gateway auf dem Linux-PC erreicht die eingebettete Instanz nicht (nur 127.0.0.1, wechselnder Port). DUZ auf dem Linux-PC starten.'

/** Asked by the host, which can tell a server that answers from one that is not there. */
export async function checkEditingBackend(target: 'app' | 'gateway' = 'app'): Promise<BackendHealth> {
  const configured = trimmed(process.env[SETTING] || process.env.DUZ_BASE_URL)
  const embedded = trimmed(
    await Promise.resolve()
      .then(embeddedBaseUrl)
      .catch(() => null),
  )
  const baseUrl = (target !== 'gateway' && embedded) || configured
  const unconfigured = (reason: string): BackendHealth => ({
    ok: false,
    code: 'unconfigured',
    status: null,
    reason,
  })
  if (!baseUrl) return unconfigured(`${SETTING} nicht gesetzt (.env).`)

  const address = URL.parse('/health', baseUrl)
  if (!address) return unconfigured('Ungültige DUZ-URL: Invalid URL')
  const facts = { base_url: baseUrl, target, embedded_running: embedded !== '' }
  try {
    const status = await statusOf(address)
    if (status >= 200 && status < 300) return { ok: true, code: null, status, reason: null, ...facts }
    return { ok: false, code: 'http', status, reason: `DUZ antwortet mit HTTP ${status}.`, ...facts }
  } catch (error) {
    const code = codeOf(error)
    const hint = target === 'gateway' && embedded ? FOR_GATEWAY : ''
    const reason = `${code ? `${code} — ` : ''}${address.host} nicht erreichbar (${messageOf(error)}).${hint}`
    return { ok: false, code: 'unreachable', status: null, reason, ...facts }
  }
}

const statusOf = (address: URL): Promise<number> =>
  new Promise((resolve, reject) => {
    const { get } = address.protocol === 'https:' ? https : http
    const request = get(address, { timeout: SILENCE_MS }, (response) => {
      response.on('error', () => {}).resume()
      resolve(response.statusCode ?? 0)
    })
    request.on('error', reject)
    request.on('timeout', () =>
      request.destroy(new Error(`Timeout (>${SILENCE_MS} ms) — ${address.host} antwortet nicht.`)),
    )
  })

export function registerEditingBackendHandler() {
  handleAnswering('duz:health', async (_, payload) => ({
    ...(await checkEditingBackend(payload?.target === 'gateway' ? 'gateway' : 'app')),
  }))
}
