import type { IncomingMessage, ServerResponse } from 'node:http'
import { attempt } from '@/common/basics'
import { answerEditList, EDIT_LIST_PATH } from './editList'
import { ProtocolError } from './records'
import { readBody } from './service'

/** How the service tells itself from whatever else may answer on its port. */
export const SERVICE_NAME = 'zq-api'

/** A timeline of 5,000 clips takes 2 MB. */
const MOST_TIMELINE_BYTES = 256 * 1024 * 1024
/** Another name would be a foreign page's, resolved to this machine. */
const OWN_NAMES = /^(127\.0\.0\.1|localhost)(:\d+)?$/

interface AccountApiOptions {
  /** The page that may ask from a browser. */
  origin: string
  isSignedIn(token: string): Promise<boolean>
  /** Keys for stock media that every user of this installation gets. */
  stockKeys(): Promise<Record<string, string>>
}

/** What signed-in people get from the backend beside their accounts: its settings and the check of edits. */
export function createAccountApi({ origin, isSignedIn, stockKeys }: AccountApiOptions) {
  const answerFor = async (request: IncomingMessage): Promise<unknown> => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname === '/health') return { service: SERVICE_NAME, ok: true }
    const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1]
    if (!token || !(await isSignedIn(token))) throw new ProtocolError('INVALID_ID_TOKEN', 401)
    if (pathname === '/config/stock-media') return { stockMedia: await stockKeys() }
    if (!pathname.startsWith(EDIT_LIST_PATH) || request.method !== 'POST')
      throw new ProtocolError('OPERATION_NOT_ALLOWED', 404)
    const text = await readBody(request, MOST_TIMELINE_BYTES)
    const body = attempt(() => JSON.parse(text))
    if (body === undefined) throw new ProtocolError('INVALID_REQUEST')
    return answerEditList(pathname.slice(EDIT_LIST_PATH.length), body)
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const respond = (status: number, body?: unknown) => {
      response.writeHead(status, {
        'content-type': 'application/json',
        'cache-control': 'no-store',
        ...(request.headers.origin === origin && {
          'access-control-allow-origin': origin,
          'access-control-allow-credentials': 'true',
          'access-control-allow-headers': 'authorization, content-type',
          'access-control-allow-private-network': 'true',
          'access-control-max-age': '600',
          vary: 'origin',
        }),
      })
      response.end(body === undefined ? undefined : JSON.stringify(body))
    }
    const isStrange = request.headers.origin !== undefined && request.headers.origin !== origin
    if (isStrange || !OWN_NAMES.test(request.headers.host ?? '')) return respond(403)
    if (request.method === 'OPTIONS') return respond(204)
    try {
      respond(200, await answerFor(request))
    } catch (error) {
      const isRefusal = error instanceof ProtocolError
      if (!isRefusal) console.error(error instanceof Error ? error.stack : error)
      const message = isRefusal ? error.message : 'INTERNAL_ERROR'
      respond(isRefusal ? error.status : 500, { error: { code: message, message } })
    }
  }
}
