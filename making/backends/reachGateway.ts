import { apiRequest } from '@/making/world/proxy'
import { type Answer, soon } from './probe'

/** Asks the gateway by the host, which has its key; fails when nobody answers. */
export async function reachGateway(url: string, signal?: AbortSignal): Promise<Answer> {
  const until = soon(signal)
  const answer = await apiRequest<unknown>(
    { service: 'gateway', url, responseType: 'text' },
    { signal: until },
  )
  const { status, body, transportError } = answer
  if (transportError) throw until.aborted ? until.reason : new Error((body as { error: string }).error)
  return { status, text: typeof body === 'string' ? body : JSON.stringify(body) }
}
