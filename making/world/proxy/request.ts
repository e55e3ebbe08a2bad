/*
 * Carries a request to an outside service, through the host's proxy where there is one and through
 * the direct functions otherwise. A plain request is awaited as one answer. A streamed one hands
 * its text to callbacks, while its promise gives the status and a way to cancel.
 */
import type { ApiAnswer, ApiProxyRequest, SentShare } from '@/host/bridge'
import { directRequest, directStreamRequest } from './direct'
import { bodyText, hostProxy, type StreamAnswer, type StreamRequest } from './types'

/** Who sends something large. */
export interface UploadWatch {
  signal?: AbortSignal
  /** Hears how much of a form has left. */
  onSent?: (share: SentShare) => void
}

/** Asks an outside service through the host, which adds the key and knows no cross-origin limits. */
export async function apiRequest<Body = unknown>(
  request: ApiProxyRequest,
  { signal, onSent }: UploadWatch = {},
): Promise<ApiAnswer<Body>> {
  if (!hostProxy) return (await directRequest(request, signal)) as ApiAnswer<Body>
  const { formDataFields, rawBody, body } = request
  // Form fields or a raw body take the place of `body`, which is then left out; otherwise an
  // object goes as JSON.
  const sent = { ...request, body: formDataFields || rawBody ? undefined : bodyText(body) }
  const isWatched = signal || onSent
  const answer = await (isWatched
    ? hostProxy.ask(sent, { signal, onProgress: onSent })
    : hostProxy.request(sent))
  // An answer that came in spite of an abort is dropped: the caller gets the abort as an error.
  signal?.throwIfAborted()
  return answer as ApiAnswer<Body>
}

/** Like `apiRequest`, for an answer that arrives in pieces. */
export async function apiRequestStream(request: StreamRequest): Promise<StreamAnswer> {
  if (!hostProxy) return directStreamRequest(request)
  const proxy = hostProxy
  const { service, url, method = 'POST', headers = {}, body, onChunk, onEnd, onError } = request
  const streamId = `stream_${Date.now()}_${Math.random().toString(36).slice(2)}`
  // The listeners stand before the request goes out, or the first pieces could be missed.
  const subscriptions = [
    proxy.onStreamChunk(streamId, onChunk),
    proxy.onStreamEnd(streamId, () => {
      drop()
      onEnd?.()
    }),
    proxy.onStreamError(streamId, (message) => {
      drop()
      onError?.(message)
    }),
  ]
  const drop = () => {
    // Emptying the list while walking it makes a second call do nothing.
    for (const unsubscribe of subscriptions.splice(0)) unsubscribe()
  }
  const answer = await proxy.requestStream({ service, url, method, headers, body: bodyText(body), streamId })
  // After a refusal the callbacks hear nothing more: the caller reads it from the answer.
  if (answer.status >= 400) drop()
  return { ...answer, cancel: () => void proxy.streamCancel(streamId) }
}
