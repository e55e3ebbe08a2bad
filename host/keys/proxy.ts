import type { ClientRequest } from 'node:http'
import type { ApiAnswer, ApiProxyRequest } from '@/host/bridge'
import { messageOf } from '@/host/utils'
import { injectKey, resolveKey, viaPc } from './lookup'
import { buildMultipartBody } from './multipart'
import { createRateLimit } from './rateLimit'
import { bodyAs, headersOf, type OutgoingRequest, readAll, readPieces, send, setHeader } from './send'
import { serviceEntry } from './services'
import type { UserKeyStore } from './userKeys'

interface StreamEvents {
  onText(text: string): void
  onEnd(): void
  onError(message: string): void
}

const refuse = (status: number, error: string): ApiAnswer => ({ status, headers: {}, body: { error } })
const TOO_MANY = refuse(429, 'Rate limit exceeded. Try again later.')

function bodyOf({ rawBody, formDataFields, body }: ApiProxyRequest): {
  body?: string | Buffer
  type?: string
} {
  if (rawBody) return { body: Buffer.from(rawBody) }
  if (formDataFields) {
    const form = buildMultipartBody(formDataFields)
    return { body: form.body, type: form.contentType }
  }
  return typeof body === 'string' || Buffer.isBuffer(body) ? { body } : {}
}

/** Sends requests of the pages to outside services with the keys that only the host knows. */
export function createProxy(keys: UserKeyStore) {
  const checkRateLimit = createRateLimit()
  const activeStreams = new Map<string, ClientRequest>()

  /** The request with its key, or the refusal. */
  async function prepare(params: ApiProxyRequest, mayUsePc: boolean): Promise<OutgoingRequest | ApiAnswer> {
    const { service, url, method = 'GET', headers = {} } = params
    if (!checkRateLimit(service)) return TOO_MANY
    const key = resolveKey(service, await keys.load())
    const relay = !key && mayUsePc ? viaPc(service, url) : null
    if (!key && !relay && service && serviceEntry(service)?.injection !== 'none')
      return refuse(401, `No API key configured for service: ${service}`)
    const given = { url: relay ?? url, headers }
    const addressed = key ? injectKey(service, key, given) : given
    const secretHeaders = Object.keys(addressed.headers).filter(
      (name) => addressed.headers[name] !== headers[name],
    )
    const { body, type } = bodyOf(params)
    return {
      url: addressed.url,
      method,
      headers: type ? setHeader(addressed.headers, 'Content-Type', type) : addressed.headers,
      body,
      secretHeaders,
    }
  }

  return {
    async request(params: ApiProxyRequest): Promise<ApiAnswer> {
      try {
        const outgoing = await prepare(params, true)
        if ('status' in outgoing) return outgoing
        const response = await send(outgoing)
        const headers = headersOf(response)
        return {
          status: response.statusCode ?? 0,
          headers,
          body: bodyAs(params.responseType, await readAll(response)),
          contentType: headers['content-type'] ?? '',
        }
      } catch (error) {
        console.error('[ApiProxy] Request error:', messageOf(error))
        const errorCode = (error as NodeJS.ErrnoException).code ?? null
        return { ...refuse(500, messageOf(error)), transportError: true, errorCode }
      }
    },

    async stream(params: ApiProxyRequest & { streamId: string }, events: StreamEvents): Promise<ApiAnswer> {
      const { streamId } = params
      let isStreaming = false
      try {
        const outgoing = await prepare({ ...params, formDataFields: undefined, rawBody: undefined }, false)
        if ('status' in outgoing) return outgoing
        const response = await send(outgoing, (client) => void activeStreams.set(streamId, client))
        const head = { status: response.statusCode ?? 0, headers: headersOf(response) }
        if (head.status >= 400) return { ...head, body: bodyAs('json', await readAll(response)) }
        isStreaming = true
        await readPieces(response, events.onText)
        events.onEnd()
        return { ...head, body: undefined }
      } catch (error) {
        console.error('[ApiProxy] Stream error:', messageOf(error))
        if (isStreaming) events.onError(messageOf(error))
        return refuse(500, messageOf(error))
      } finally {
        activeStreams.delete(streamId)
      }
    },

    cancel(streamId: string): boolean {
      const client = activeStreams.get(streamId)
      activeStreams.delete(streamId)
      client?.destroy()
      return client !== undefined
    },
  }
}
