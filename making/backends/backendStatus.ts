/*
 * Probes the two backends and keeps one shared report of both for a short while. For the editing
 * backend the desktop host is asked first; when it gives no verdict, its note travels along as
 * text and the page probes by itself. The gateway is always asked through `reachGateway`. Both
 * probes run side by side, and one that throws becomes a failed record, so the report has both
 * entries.
 */
import { messageOf } from '@/common/basics'
import { hasKeyAsync } from '@/making/world/proxy'
import { readGatewayBaseUrl } from './gateway'
import { answersAtAll, ask, failedProbe, type Probe, type ProbeRecord, probeWithKey } from './probe'
import { reachGateway } from './reachGateway'

const CACHE_MS = 30_000
const DUZ = 'Video Editing (DUZ)'
const MGW = 'Qwen (MGW)'

export interface BackendStatusReport {
  duz: ProbeRecord
  mgw: ProbeRecord
}

/**
 * Starts with a space because it is appended to a reason that already ends its sentence.
 */
const RESTART = ' Starte Zerquill neu.'

function duzBackend() {
  // A page that is shipped holds no keys.
  const apiKey = (import.meta.env?.DEV && import.meta.env.VITE_DUZ_API_KEY) || ''
  return {
    baseUrl: import.meta.env?.VITE_DUZ_BASE_URL ?? '',
    hasKey: apiKey !== '',
    settings: { baseUrl: 'VITE_DUZ_BASE_URL', apiKey: 'VITE_DUZ_API_KEY' },
    async ask(address: string) {
      const response = await ask(address, { headers: { Authorization: `Bearer ${apiKey}` } })
      // The body matters only for a failed answer, since `probeWithKey` judges success by the
      // status alone. A body that breaks off counts as empty, so the status still gets through.
      return { status: response.status, text: response.ok ? '' : await response.text().catch(() => '') }
    },
  }
}

/** What the host says, which may ask every server; else a note why it could not. */
async function askHost(target: 'app' | 'gateway'): Promise<Probe | string> {
  const bridge = globalThis.desktopApi
  // An empty note means there is no host at all, as in a plain browser, and so nothing is added to
  // the reason.
  if (!bridge) return ''
  if (!bridge.duzAPI?.health) return RESTART
  try {
    const raw = await bridge.duzAPI.health({ target })
    if (raw.ok) return { ok: true, code: null, reason: null, raw }
    const { code, reason } = raw as { code?: Probe['code']; reason?: string }
    // A refusal without a code counts as unreachable, because a failed probe has to carry one.
    return { ok: false, code: code ?? 'unreachable', reason: reason ?? null, raw }
  } catch (error) {
    const message = messageOf(error)
    return /no handler registered/i.test(message)
      ? RESTART
      : ` Hauptprozess-Probe nicht verfügbar: ${message}`
  }
}

/** Whether the editing backend answers: to this application, or where the gateway looks for it. */
export async function probeDuz({
  target = 'app',
}: {
  target?: 'app' | 'gateway'
} = {}): Promise<ProbeRecord> {
  const note = await askHost(target)
  if (typeof note !== 'string') return { ...note, label: DUZ }
  const backend = duzBackend()
  const probe = await probeWithKey(backend)
  // A successful probe has a null reason, and `&&` keeps it null instead of gluing the note to it.
  if (probe.code !== 'unreachable')
    return { ...probe, reason: probe.reason && probe.reason + note, label: DUZ }
  // `fetch` fails alike for a dead host and for an answer without CORS headers. A second request
  // in no-cors mode tells them apart: if it succeeds, the code becomes `http` instead of
  // `unreachable`.
  const isThere = await answersAtAll(backend.baseUrl)
  const reason = isThere
    ? 'Host antwortet, aber ohne CORS-Header — vom Browser aus nicht lesbar. Für die Pipeline unkritisch: das Gateway spricht DUZ direkt an.'
    : `${probe.reason} (Auch ohne CORS keine Antwort — Host oder Port ist tot.)`
  return { ...failedProbe(isThere ? 'http' : 'unreachable', reason + note, probe.raw), label: DUZ }
}

async function probeGateway(): Promise<ProbeRecord> {
  const probe = await probeWithKey({
    // It may have been changed a moment ago.
    baseUrl: await readGatewayBaseUrl(),
    hasKey: await hasKeyAsync('gateway'),
    ask: reachGateway,
    settings: { baseUrl: 'VITE_MGW_BASE_URL', apiKey: 'VITE_MGW_API_KEY' },
  })
  return { ...probe, label: MGW }
}

let cached: { report: BackendStatusReport; at: number } | null = null

export function invalidateBackendStatusCache(): void {
  cached = null
}

/** Which of the outside backends answer; asked anew after half a minute. */
export async function probeBackends({ force = false } = {}): Promise<BackendStatusReport> {
  // With a report taken at 0 ms, a call at 29,999 ms still gets it and one at 30,000 ms probes
  // again. Failures are kept just as long as successes.
  if (!force && cached && Date.now() - cached.at < CACHE_MS) return cached.report
  const orReason = (label: string) => (error: unknown) => ({
    ...failedProbe('unreachable', messageOf(error)),
    label,
  })
  const [duz, mgw] = await Promise.all([probeDuz().catch(orReason(DUZ)), probeGateway().catch(orReason(MGW))])
  cached = { report: { duz, mgw }, at: Date.now() }
  return cached.report
}
