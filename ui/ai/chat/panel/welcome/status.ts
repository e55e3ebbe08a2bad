import { attempt, isRecord } from '@/common/basics'
import type { ProbeRecord } from '@/making/backends'

export const BACKEND_IDS = ['duz', 'mgw'] as const
export type BackendId = (typeof BACKEND_IDS)[number]

export const BACKEND_LABELS: Readonly<Record<BackendId, string>> = {
  duz: 'Video Editing (DUZ)',
  mgw: 'Qwen (MGW)',
}

/** What a probe of a service found. */
export interface BackendStatus extends Partial<Omit<ProbeRecord, 'ok' | 'code'>> {
  ok: boolean
  code?: string | null
}
export type BackendReport = Partial<Record<BackendId, BackendStatus>>

/** The parts of a gateway's self-diagnosis that help with faults. */
function probeText(raw: unknown): string | null {
  if (!isRecord(raw) || !(raw.llm || raw.augmentation)) return null
  return attempt(() => JSON.stringify(raw, null, 2), null)
}

export function backendErrorFields(status?: BackendStatus | null) {
  const raw = status?.raw
  if (!isRecord(raw)) return []
  // The last of each says whether it scrolls, with its own line breaks.
  const fields: [string, string, unknown, boolean][] = [
    ['url', 'URL', raw.address ?? raw.baseUrl ?? raw.base_url, false],
    ['status', 'HTTP-Status', raw.status ?? raw.lastStatus, false],
    ['errorName', 'Fehlertyp', raw.errorName, false],
    ['body', 'Antwort-Body', raw.body ?? raw.lastBody ?? raw.error, true],
    ['zqProbe', 'ZQ-Probe', probeText(raw.raw), true],
  ]
  return fields
    .filter(([, , value]) => value !== null && value !== undefined)
    .map(([key, label, value, pre]) => ({ key, label, value: String(value), pre }))
}
export type ErrorField = ReturnType<typeof backendErrorFields>[number]

export const formatErrorReport = (
  label: string,
  reason: string | null | undefined,
  fields: readonly ErrorField[],
): string =>
  [
    label,
    `Vollständige Meldung: ${reason || '(keine)'}`,
    ...fields.map((field) => `${field.label}: ${field.value}`),
  ].join('\n')

/** What the section of all services says while it is closed. */
export function statusMeta(report: BackendReport | null, isLoading: boolean) {
  const failed = BACKEND_IDS.filter((id) => (report ? report[id]?.ok === false : !isLoading))
  // What was never set up is missed by nobody.
  const offline = failed.filter((id) => report?.[id]?.code !== 'unconfigured').length
  if (offline > 0) return { text: `${offline} offline`, isError: true }
  return { text: isLoading ? '…' : failed.length > 0 ? 'nicht eingerichtet' : 'OK', isError: false }
}
