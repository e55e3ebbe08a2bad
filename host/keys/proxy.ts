/*
 * Carries requests of the pages to outside services and adds the key on the host's side. Both
 * request and stream go through prepare, which checks the rate, picks key and address and builds
 * headers and body; it gives back an outgoing request or a refusal, told apart by whether status
 * is there. After that, request reads the whole answer and returns it, while stream hands text to
 * its events and can be cancelled by its id. Each proxy keeps one rate limit that both share.
 */
import { buffer } from 'node:stream/consumers'
import { attempt, messageOf } from '@/common/basics'
import { serviceEntry } from '@/common/services'
import type { ApiAnswer, ApiProxyRequest, FormDataField, SentShare } from '@/host/bridge'
import { cancelNamed, runNamed } from '@/host/ground'
import {
  connectionFailure,
  type HttpAnswer,
  type HttpRequest,
  isSet,
  outsideOnly,
  readBytes,
  readText,
  sendOnline,
  textPieces,
  withoutKey,
} from '@/host/ground/http'
import { keyedAddress } from './address'
import { streamForm, UnreadableFile } from './form'
import { injectKey, resolveKey, viaPc } from './lookup'
import { createRateLimit } from './rateLimit'
import type { UserKeyStore } from './userKeys'

interface Watch {
  signal?: AbortSignal
  progress?: (share: SentShare) => void
}

interface StreamEvents {
  onText(text: string): void
  onEnd(): void
  onError(message: string): void
}

const refuse = (status: number, error: string): ApiAnswer => ({ status, headers: {}, body: { error } })
const SILENCE_MS = 60_000

/** What is only looked up comes soon or not at all; what a service makes, be it a file, may take its time. */
const isLookUp = ({ method = 'GET', responseType }: ApiProxyRequest) =>
  method === 'GET' && responseType !== 'arraybuffer'

const TOO_MANY = refuse(429, 'Rate limit exceeded. Try again later.')

/**
 * A form with at least one field on disk stays a stream and reports its progress. One that is
 * wholly in memory is gathered into a buffer and reports none.
 */
async function formBody(fields: readonly FormDataField[], onSent?: (share: SentShare) => void) {
  const isOnDisk = fields.some(({ path }) => path)
  const { body, type, length } = await streamForm(fields, isOnDisk ? onSent : undefined)
  const headers = { 'Content-Type': type, 'Content-Length': String(length) }
  // What is in memory anyway can follow a redirect.
  return { headers, body: isOnDisk ? body : await buffer(body) }
}

async function bodyOf(
  { rawBody, formDataFields, body }: ApiProxyRequest,
  onSent?: (share: SentShare) => void,
): Promise<{ body?: HttpRequest['body']; headers?: Record<string, string> }> {
  // The first kind present wins: raw bytes, then form fields, then a string or buffer. A plain
  // object is sent as no body at all, so callers have to serialise JSON themselves.
  if (rawBody) return { body: Buffer.from(rawBody) }
  if (formDataFields) return formBody(formDataFields, onSent)
  return typeof body === 'string' || Buffer.isBuffer(body) ? { body } : {}
}

/** Where a value is set, other spellings of the same header give way. */
function withHeaders(headers: Record<string, string>, own: Record<string, string> = {}) {
  // Names are compared in lower case, so a caller's content-type yields to the Content-Type of the
  // form instead of going out beside it.
  const names = Object.keys(own).map((name) => name.toLowerCase())
  const others = Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase()))
  return { ...Object.fromEntries(others), ...own }
}

async function bodyAs(
  responseType: string | undefined,
  answer: HttpAnswer,
  key: string | null,
): Promise<unknown> {
  // Only a successful binary answer skips withoutKey. A failed one is read as text first, because
  // an error message may repeat the key, and is then turned back into a buffer for a caller that
  // expects bytes.
  if (responseType === 'arraybuffer' && answer.isOk) return readBytes(answer)
  const text = withoutKey(await readText(answer), key)
  if (responseType === 'arraybuffer') return Buffer.from(text)
  if (responseType === 'text') return text
  return attempt(() => JSON.parse(text), text)
}

/**
 * Both stream and cancel build the name here; if they differed, a cancel would not find its run.
 */
const nameOf = (streamId: string) => `api stream ${streamId}`

/** Sends requests of the pages to outside services with the keys that only the host knows. */
export function createProxy(keys: UserKeyStore, { silence = SILENCE_MS } = {}) {
  const checkRateLimit = createRateLimit()

  async function prepare(
    params: ApiProxyRequest,
    mayUsePc: boolean,
    onSent?: (share: SentShare) => void,
  ): Promise<(HttpRequest & { key: string | null }) | ApiAnswer> {
    const { service, url, method = 'GET', headers = {} } = params
    const entry = service ? serviceEntry(service) : undefined
    // A service without an entry is not keyless: it counts against the rate limit and needs a key
    // or a relay to get past the 401 below.
    const isKeyless = entry?.injection === 'none'
    // The own generation server is asked every other second for hours.
    if (!isKeyless && !checkRateLimit(service)) return TOO_MANY
    const key = resolveKey(service, await keys.load())
    // A relay is only looked for without a key, so a key found here is not sent to the PC host.
    const relay = !key && mayUsePc ? viaPc(service, url) : null
    if (!key && !relay && service && !isKeyless)
      return refuse(401, `No API key configured for service: ${service}`)
    // Null means that keyedAddress turned the address down for this key, and the request ends with
    // 403 before anything is sent.
    let address: string | null = relay ?? url
    if (key && service && entry && !isKeyless) address = keyedAddress(service, url)
    if (address === null) return refuse(403, `The key for ${service} does not go to ${new URL(url).origin}`)
    const given = { url: address, headers }
    const addressed = key ? injectKey(service, key, given) : given
    // Comparing values finds the header that injectKey set, whatever the service calls it. The
    // list stays empty when the key went into the query or there is none.
    const secretHeaders = Object.keys(addressed.headers).filter(
      (name) => addressed.headers[name] !== headers[name],
    )
    // Services name addresses, too: where to send a film, or where to ask again.
    const isFree = isKeyless || service === 'gateway' || isSet(new URL(address))
    // This comes after the last refusal, so no form is put together for a request that is turned
    // down.
    const { body, headers: own } = await bodyOf(params, onSent)
    return {
      key,
      url: addressed.url,
      method,
      headers: withHeaders(addressed.headers, own),
      body,
      secretHeaders,
      ...(!isFree && outsideOnly(address)),
    }
  }

  return {
    async request(params: ApiProxyRequest, { signal, progress }: Watch = {}): Promise<ApiAnswer> {
      try {
        const outgoing = await prepare(params, true, progress)
        if ('status' in outgoing) return outgoing
        // With the defaults, a GET for JSON gets 60,000 ms of silence, while a POST or a GET for
        // an arraybuffer gets 0.
        const answer = await sendOnline({ ...outgoing, signal, silence: isLookUp(params) ? silence : 0 })
        const { status, headers } = answer
        return {
          status,
          headers,
          body: await bodyAs(params.responseType, answer, outgoing.key),
          contentType: headers['content-type'] ?? '',
          from: new URL(outgoing.url).origin,
        }
      } catch (error) {
        // An abort is the caller's own wish and is not logged, though it still comes back as an
        // answer with status 500.
        if (!signal?.aborted) console.error('[ApiProxy] Request error:', messageOf(error))
        // An unreadable file is thrown on to the caller. Other failures become an answer whose
        // transportError tells them from a 500 that the service itself sent.
        if (error instanceof UnreadableFile) throw error
        const errorCode = (error as NodeJS.ErrnoException).code ?? null
        return { ...refuse(500, connectionFailure(error)), transportError: true, errorCode }
      }
    },

    /** It can be cancelled before it is sent, too. */
    stream: (params: ApiProxyRequest & { streamId: string }, events: StreamEvents, owner?: AbortSignal) =>
      runNamed(
        nameOf(params.streamId),
        async (signal): Promise<ApiAnswer> => {
          // Decides how a failure is told: before the first text only through the returned answer,
          // afterwards through onError as well. An exception thrown by onText counts as such a
          // failure.
          let isStreaming = false
          try {
            // Form fields and raw bytes are dropped, so a stream can only send a string or buffer
            // as its body. The false rules out the PC host.
            const outgoing = await prepare(
              { ...params, formDataFields: undefined, rawBody: undefined },
              false,
            )
            if ('status' in outgoing) return outgoing
            const answer = await sendOnline({ ...outgoing, signal })
            const head = { status: answer.status, headers: answer.headers }
            // An error status comes back as a whole answer, without any event, not even onEnd.
            if (head.status >= 400) return { ...head, body: await bodyAs('json', answer, outgoing.key) }
            isStreaming = true
            for await (const text of textPieces(answer.body)) if (text) events.onText(text)
            events.onEnd()
            return { ...head, body: undefined }
          } catch (error) {
            console.error('[ApiProxy] Stream error:', messageOf(error))
            if (isStreaming) events.onError(connectionFailure(error))
            return refuse(500, connectionFailure(error))
          }
        },
        owner,
      ),

    cancel: (streamId: string): boolean => cancelNamed(nameOf(streamId)),
  }
}
