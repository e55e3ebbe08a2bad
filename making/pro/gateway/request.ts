import { jsonOrNull } from '@/common/basics'
import type { ApiProxyRequest } from '@/host/bridge'
import { apiRequest } from '@/making/world/proxy'
import { type Waiting, whileBusy } from './patience'
import { gatewayBase } from './settings'

interface Question extends Waiting, Pick<ApiProxyRequest, 'responseType'> {
  query?: Record<string, string>
  /** Sent as JSON, by POST. */
  json?: unknown
}

export const isOk = (status: number) => status >= 200 && status < 300

/** One answer of the gateway, whatever its status; fails when nobody answers. */
export async function askGateway<Body = string>(
  path: string,
  { query, json, responseType = 'text', signal, onBusy }: Question = {},
): Promise<{ status: number; body: Body }> {
  const url = `${await gatewayBase()}${path}${query ? `?${new URLSearchParams(query)}` : ''}`
  const sent =
    json === undefined
      ? {}
      : { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(json) }
  const ask = async () => {
    const answer = await apiRequest<Body>({ service: 'gateway', url, responseType, ...sent }, { signal })
    const { status, body, transportError } = answer
    if (transportError) throw new Error((body as { error: string }).error)
    return { status, body }
  }
  return whileBusy(ask, { signal, onBusy })
}

/** What a refusal says for people, else the start of its text. */
export function detailOf(text: string, most: number): string {
  const detail = jsonOrNull<{ detail?: unknown }>(text)?.detail
  return typeof detail === 'string' && detail ? detail : text.slice(0, most)
}
