/*
 * Sends requests to the active ComfyUI server through the app's proxy. A timeout is turned into an
 * ordinary answer marked as a transport error, which reached then raises as an "unreachable" error
 * that retrying code can recognise.
 */
import { inTime } from '@/common/async'
import type { ApiAnswer, ApiProxyRequest } from '@/host/bridge'
import { apiRequest } from '@/making/world/proxy'
import { activeBase } from './bases'

export const REQUEST_TIMEOUTS_MS = {
  small: 15_000,
  poll: 30_000,
  free: 60_000,
  submit: 120_000,
  download: 300_000,
}

type Call = Omit<ApiProxyRequest, 'url' | 'service'>

/** Asks the server whose turn it is. A late answer is dropped, the request itself runs on. */
export async function comfyRequest<Body = unknown>(
  path: string,
  call: Call = {},
  timeoutMs?: number,
): Promise<ApiAnswer<Body>> {
  // Trailing slashes go, because path brings its own: a base ending in "//" plus "/queue" keeps
  // one slash.
  const url = (await activeBase()).replace(/\/+$/, '') + path
  const asked = apiRequest<Body>({ ...call, service: 'comfy', url })
  const late = (): ApiAnswer<Body> => {
    const seconds = Math.round(timeoutMs! / 1000)
    const error = `Zeitüberschreitung: ComfyUI hat nach ${seconds} s nicht geantwortet (${url})`
    return { status: 0, headers: {}, body: { error } as Body, transportError: true }
  }
  // late is handed over only when timeoutMs is set, which is why its non-null assertion holds.
  return timeoutMs === undefined ? asked : inTime(asked, timeoutMs, late)
}

export const comfyPost = <Body = unknown>(path: string, body: object, timeoutMs?: number) =>
  comfyRequest<Body>(
    path,
    { method: 'POST', headers: { 'Content-Type': 'application/json' }, body },
    timeoutMs,
  )

export const reasonOf = ({ body, errorCode }: ApiAnswer): string =>
  (body as { error?: string } | null)?.error || errorCode || 'keine Verbindung'

const UNREACHABLE = 'ComfyUI nicht erreichbar'

export const unreachable = (reason: string) => new Error(`${UNREACHABLE}: ${reason}`)
/**
 * Recognised by its text, so an error must keep the UNREACHABLE words in its message to be
 * retried.
 */
export const isUnreachable = (error: unknown) => error instanceof Error && error.message.includes(UNREACHABLE)

/** The answer, or an error when there was none. */
export function reached<Body>(answer: ApiAnswer<Body>): ApiAnswer<Body> {
  // HTTP errors pass through; callers check the status themselves.
  if (answer.transportError) throw unreachable(reasonOf(answer))
  return answer
}
