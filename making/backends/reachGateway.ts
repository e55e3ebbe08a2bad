import { apiRequest } from '@/making/world/proxy'
import { type Answer, soon } from './probe'

/** Asks the gateway by the host, which has its key; fails when nobody answers. */
export async function reachGateway(url: string, signal?: AbortSignal): Promise<Answer> {
  const answer = await apiRequest<unknown>(
    { service: 'gateway', url, responseType: 'text' },
    { signal: soon(signal) },
  )
  const { status, body, transportError } = answer
  if (transportError) throw new Error((body as { error: string }).error)
  return { status, text: typeof body === 'string' ? body : JSON.stringify(body) }
}
