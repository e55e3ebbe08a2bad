/*
 * Asks the gateway for its self-diagnosis and turns each outcome into one flat result. Settings
 * are checked first, then the request is made, then the status is judged, and only a successful
 * answer is parsed. Failures go through `failure`, which leaves the fields about analysis empty,
 * so a caller can read `code` and `reason` without catching anything but its own abort.
 */
import { messageOf, recordIn } from '@/common/basics'
import { hasKeyAsync } from '@/making/world/proxy'
import { readGatewayBaseUrl } from './gateway'
import { type Answer, isOk, type Probe } from './probe'
import { reachGateway } from './reachGateway'

export interface GatewayDiagnosis {
  ok: boolean
  code: Probe['code']
  reason: string | null
  /** It may only be busy. */
  isLate?: true
  /** The gateway looks for the editing backend and doesn't find it. */
  needsDuz: boolean
  /** In lower case; null when it names none. */
  analysisSource: string | null
  analysisSources: string[] | null
  /** The whole answer. */
  deps: unknown
}

const failure = (code: Probe['code'], reason: string): GatewayDiagnosis => ({
  ok: false,
  code,
  reason,
  needsDuz: false,
  analysisSource: null,
  analysisSources: null,
  deps: null,
})

/**
 * The field wins when it is filled; otherwise the name is searched in the text of `zq`. There
 * "ANALYSIS_SOURCE=Local" gives "local".
 */
function sourceOf({ analysis_source, zq }: Record<string, unknown>): string | null {
  const source = analysis_source || /ANALYSIS_SOURCE=(\w+)/i.exec(typeof zq === 'string' ? zq : '')?.[1]
  return source ? String(source).toLowerCase() : null
}

/**
 * `[' A ', '']` becomes `['a']`. A list without a usable name gives null, the same as no list, so
 * callers never meet an empty array.
 */
function sourcesOf(list: unknown): string[] | null {
  if (!Array.isArray(list)) return null
  const names = list.map((name) => String(name).trim().toLowerCase()).filter(Boolean)
  return names.length > 0 ? names : null
}

/** What the gateway says about itself before a run begins. Fails only when the caller gives up. */
export async function probeGatewayDiagnose({
  signal,
}: {
  signal?: AbortSignal
} = {}): Promise<GatewayDiagnosis> {
  const baseUrl = await readGatewayBaseUrl()
  if (!baseUrl) return failure('unconfigured', 'VITE_MGW_BASE_URL nicht gesetzt (.env).')
  if (!(await hasKeyAsync('gateway')))
    return failure('unconfigured', 'VITE_MGW_API_KEY nicht gesetzt (.env).')
  let response: Answer
  try {
    response = await reachGateway(`${baseUrl}/v1/pro/diagnose`, signal)
  } catch (error) {
    // Has to come before the timeout check: a caller's signal may itself end with a TimeoutError,
    // and that must reach the caller instead of being reported as a late gateway.
    if (signal?.aborted) throw error
    if ((error as Error).name === 'TimeoutError')
      return { ...failure('unreachable', 'Das Gateway hat nicht rechtzeitig geantwortet.'), isLate: true }
    return failure('unreachable', `Gateway nicht erreichbar: ${messageOf(error)}`)
  }
  const { status } = response
  if (status === 401 || status === 403)
    return failure('auth', `Gateway lehnt Auth ab (${status}) — VITE_MGW_API_KEY prüfen.`)
  if (!isOk(response)) return failure('http', `Gateway /v1/pro/diagnose: HTTP ${status}.`)
  // Text that isn't JSON throws here and becomes an `http` failure, although the status was fine.
  try {
    const deps: unknown = JSON.parse(response.text)
    const answer = recordIn(deps)
    return {
      ok: true,
      code: null,
      reason: null,
      deps,
      needsDuz: String(answer.duz ?? '')
        .toLowerCase()
        .startsWith('error'),
      analysisSource: sourceOf(answer),
      analysisSources: sourcesOf(answer.analysis_sources),
    }
  } catch (error) {
    return failure('http', `Gateway-Diagnose ist kein JSON: ${messageOf(error)}`)
  }
}
