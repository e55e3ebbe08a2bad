/*
 * Puts one question to the editing backend over the desktop bridge and hands back the body or
 * throws. A reply with `error` means that no HTTP answer came, and the thrown error keeps status
 * 0. An answer outside 200–299 is thrown with its status, and its text and code are searched for
 * in the body. Callers can therefore tell the cases apart by the getters of the error alone.
 */
import { recordIn } from '@/common/basics'
import { type DuzQuestion, desktop } from '@/host/bridge'

/** Why the editing backend did not do what it was asked for. */
export class DuzDashboardClientError extends Error {
  override readonly name = 'DuzDashboardClientError'
  constructor(
    message: string,
    readonly code: 'NO_CREDS' | 'NETWORK_ERROR' | (string & {}),
    /** 0 when nobody answered. */
    readonly status = 0,
  ) {
    super(message)
  }
  get isNetwork() {
    return this.code === 'NETWORK_ERROR'
  }
  get isUnauthorized() {
    return this.status === 401 || this.status === 403
  }
  get isNotFound() {
    return this.status === 404
  }
}

const NOT_SET = 'Das DUZ-Backend ist nicht eingerichtet. Öffne die Einstellungen unter „API-Schlüssel“.'

export interface RequestOptions {
  signal?: AbortSignal
  /** Another backend than the one that is set, to try it. */
  place?: DuzQuestion['place']
}

interface Request extends RequestOptions, Pick<DuzQuestion, 'method' | 'json'> {
  query?: Record<string, string | number | null | undefined>
}

/** Empty members are left out. */
function withQuery(path: string, query: Request['query'] = {}): string {
  // Zero is a value and stays: `{ page: 0, q: '' }` becomes `?page=0`.
  const given = Object.entries(query).filter(([, value]) => value != null && value !== '')
  return given.length === 0
    ? path
    : `${path}?${new URLSearchParams(given.map(([name, value]) => [name, String(value)]))}`
}

/**
 * The cast hides that nothing may be found, so callers end the list with a fallback that is never
 * empty.
 */
const textOf = (...values: unknown[]) => values.find((value) => typeof value === 'string' && value) as string

/** Asks the editing backend; null for an answer without content. */
export async function duzRequest<Answer>(path: string, request: Request = {}): Promise<Answer> {
  const { query, method, json, place, signal } = request
  const question = { path: withQuery(path, query), method, json, place }
  const reply = await desktop().duzAPI.ask(question, { signal })
  if ('error' in reply) {
    const message = reply.code === 'NO_CREDS' ? NOT_SET : reply.error
    throw new DuzDashboardClientError(message, reply.code)
  }
  const { status, body } = reply
  if (status >= 200 && status < 300) return (status === 204 ? null : body) as Answer
  // The backend's words may lie at the top or under `error`. A 404 with only `error.message` keeps
  // that message and gets the code `HTTP_404`.
  const said = recordIn(body)
  const error = recordIn(said.error)
  throw new DuzDashboardClientError(
    textOf(said.detail, error.message, said.message, `Request failed (${status})`),
    textOf(said.code, error.code, `HTTP_${status}`),
    status,
  )
}
