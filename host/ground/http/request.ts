import http, { type IncomingMessage, type OutgoingHttpHeaders } from 'node:http'
import https from 'node:https'
import type { LookupFunction, Socket } from 'node:net'
import { Readable } from 'node:stream'
import { withPatience } from '@/common/async'
import { mapValues } from '@/common/basics'
import { redirected } from './redirect'

const KEEP_ALIVE_MS = 15_000
const MOST_REDIRECTS = 10
/** A server that is away is given up soon, however long its work may take. */
const CONNECTS_WITHIN = 10_000

export interface HttpRequest {
  url: string | URL
  method?: string
  headers?: OutgoingHttpHeaders
  /** Names of headers that carry a secret besides `Authorization` and `Cookie`. */
  secretHeaders?: readonly string[]
  /** A stream is sent once: it can't follow a redirect. */
  body?: string | Uint8Array | Readable
  /** Time in ms for the connection to come about; 10 s otherwise. */
  connect?: number
  /** Longest silence of the connection in ms, before and within the answer; without it there is no limit. */
  silence?: number
  /** Time in ms for everything until the answer is read to its end; without it there is no limit. */
  within?: number
  signal?: AbortSignal
  /** Redirects that are followed; 0 gives the redirect itself as answer. */
  redirects?: number
  /** Refuses an address by throwing; asked before the first request and before each redirect. */
  permit?: (url: URL) => void
  /** Finds the machine behind a name in place of the system's way. */
  lookup?: LookupFunction
}

/** An answer whose headers are here; its body may still be on the way. */
export interface HttpAnswer {
  status: number
  isOk: boolean
  headers: Record<string, string>
  /** Where the last redirect led. */
  url: URL
  body: IncomingMessage
  /** Another longest silence from here on; 0 switches it off. */
  limitSilence(ms: number): void
}

/** The other side said nothing, or did not come to an end, for too long. */
export class TimeoutError extends Error {
  override readonly name = 'TimeoutError'
  readonly code = 'ETIMEDOUT'
}

function plainError(error: NodeJS.ErrnoException): Error {
  // A name with several addresses fails once for each, and the whole has no words of its own.
  if (error instanceof AggregateError && !error.message) return error.errors[0]
  // The network went while an answer was on its way: the request had left.
  if (error.syscall === 'read' && error.code?.endsWith('UNREACH')) error.code = 'ECONNRESET'
  return error
}

function limitConnecting(socket: Socket, ms: number, end: (error: Error) => void) {
  if (!socket.connecting) return
  const timer = setTimeout(
    // A busy process may hear of the connection only now.
    () => setImmediate(() => socket.connecting && end(new TimeoutError(`no connection within ${ms} ms`))),
    ms,
  )
  for (const event of ['connect', 'close']) socket.once(event, () => clearTimeout(timer))
}

type OneRequest = Omit<HttpRequest, 'url' | 'redirects' | 'secretHeaders' | 'within' | 'permit'> & {
  url: URL
}

function sendOnce(one: OneRequest) {
  const { url, method = 'GET', headers = {}, body, connect, signal, lookup } = one
  let { silence = 0 } = one
  return new Promise<HttpAnswer>((resolve, reject) => {
    let answer: IncomingMessage | undefined
    const end = (error: Error) => {
      // The reader of the answer learns why it broke off.
      answer?.destroy(error)
      request.destroy(error)
    }
    // A connection of its own: one that is kept open may be closed by the server just as it is used again.
    const request = (url.protocol === 'https:' ? https : http).request(
      url,
      { method, headers, agent: false, timeout: silence, lookup },
      (response) => {
        answer = response
        const status = response.statusCode ?? 0
        resolve({
          status,
          isOk: status >= 200 && status < 300,
          headers: mapValues(response.headers, (value) =>
            Array.isArray(value) ? value.join(', ') : (value ?? ''),
          ),
          url,
          body: response,
          limitSilence: (ms) => {
            silence = ms
            request.setTimeout(ms)
          },
        })
      },
    )
    const cancel = () => end(signal!.reason instanceof Error ? signal!.reason : new Error('aborted'))
    request.setSocketKeepAlive(true, KEEP_ALIVE_MS)
    request.on('socket', (socket) => limitConnecting(socket, connect ?? CONNECTS_WITHIN, end))
    request.on('timeout', () => end(new TimeoutError(`no data for ${Math.round(silence / 1000)} s`)))
    request.on('error', (error) => reject(plainError(error)))
    request.on('close', () => {
      signal?.removeEventListener('abort', cancel)
      if (body instanceof Readable) body.destroy()
    })
    if (signal?.aborted) return cancel()
    signal?.addEventListener('abort', cancel)
    if (body instanceof Readable) body.on('error', end).pipe(request)
    else request.end(body)
  })
}

const withLength = (headers: OutgoingHttpHeaders, body: HttpRequest['body']): OutgoingHttpHeaders => {
  if (body === undefined || body instanceof Readable) return headers
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-length')
  return { ...Object.fromEntries(others), 'Content-Length': Buffer.byteLength(body) }
}

/** Sends a request, follows its redirects and answers as soon as the last answer's headers are here. */
export async function send(request: HttpRequest): Promise<HttpAnswer> {
  const { redirects = MOST_REDIRECTS, within, body, permit, ...rest } = request
  const limit = within === undefined ? undefined : timeLimit(within, request.signal)
  const signal = limit?.signal ?? request.signal
  let target = {
    url: new URL(request.url),
    headers: withLength(request.headers ?? {}, body),
    secretHeaders: request.secretHeaders ?? [],
  }
  try {
    for (let followed = 0; ; followed++) {
      permit?.(target.url)
      const answer = await sendOnce({ ...rest, ...target, body, signal })
      const { location } = answer.headers
      if (answer.status < 300 || answer.status > 399 || !location || redirects === 0) {
        answer.body.once('close', () => limit?.clear())
        return answer
      }
      answer.body.on('error', () => {}).destroy()
      if (followed >= redirects) throw new Error('Too many redirects')
      if (body instanceof Readable) throw new Error('A stream cannot be sent again to another address')
      target = redirected(target, location)
    }
  } catch (error) {
    limit?.clear()
    throw error
  }
}

/** After a sleep, and between two networks, this computer has none for some seconds. */
const COMES_BACK_MS = [1000, 3000, 6000]
const isUnfound = (error: unknown) =>
  ['ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH'].includes((error as NodeJS.ErrnoException).code ?? '')
/** When a place was last looked for in vain: whoever has more questions then doesn't wait with each. */
let lookedForAt = 0

/** Like `send`, with further chances for what didn't leave this computer: nobody is asked, or paid, twice. */
export async function sendOnline(request: HttpRequest): Promise<HttpAnswer> {
  const { body, signal } = request
  const pauses = body instanceof Readable || Date.now() - lookedForAt < 60_000 ? [] : COMES_BACK_MS
  return withPatience(() => send(request), { pauses, signal, isPassing: isUnfound }).catch((error) => {
    if (isUnfound(error)) lookedForAt = Date.now()
    throw error
  })
}

/** What took long to make or to load gets so many further chances when the line breaks. */
export const AGAIN_AFTER_MS = [2000, 5000, 15_000, 60_000]
const BROKEN = ['ECONNRESET', 'EPIPE', 'ETIMEDOUT', 'ERR_STREAM_PREMATURE_CLOSE']
export const isLineBroken = (error: unknown) =>
  isUnfound(error) || BROKEN.includes((error as NodeJS.ErrnoException).code ?? '')

function timeLimit(ms: number, cancelled?: AbortSignal) {
  const late = new AbortController()
  const end = () => late.abort(new TimeoutError(`no answer within ${Math.round(ms / 1000)} s`))
  const timer = setTimeout(end, ms)
  const signal = cancelled ? AbortSignal.any([late.signal, cancelled]) : late.signal
  return { signal, clear: () => clearTimeout(timer) }
}
