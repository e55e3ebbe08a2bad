/*
 * Sends requests to services straight from the page with fetch, adding the key that browserKeys
 * finds. Both entry points go through ask, which settles address, method, headers and body.
 * directRequest reads the whole answer before it returns, while directStreamRequest returns once
 * the status is known and passes the text on through the request's callbacks.
 */
import { attempt } from '@/common/basics'
import type { ApiAnswer, ApiProxyRequest, FormDataField } from '@/host/bridge'
import { browserKeyedAddress, browserKeyHeader } from './browserKeys'
import { bodyText, type StreamAnswer, type StreamRequest } from './types'

// How a plain browser asks a service: by itself, with the key of its own storage.

const hasHeader = (headers: Record<string, string>, name: string) =>
  Object.keys(headers).some((key) => key.toLowerCase() === name)

/**
 * A field with a filename is sent as a file made of its bytes, and one without as plain text.
 */
function formOf(fields: FormDataField[]): FormData {
  const form = new FormData()
  for (const { field, value, filename, contentType = 'application/octet-stream' } of fields) {
    if (filename)
      form.append(field, new Blob([new Uint8Array(value as Uint8Array)], { type: contentType }), filename)
    else form.append(field, value as string)
  }
  return form
}

/**
 * Of several bodies only one is sent: raw bytes come before form fields, and those before body.
 */
function prepare(request: ApiProxyRequest): Pick<RequestInit, 'headers' | 'body'> {
  const { service, headers = {}, body, formDataFields, rawBody } = request
  const key = browserKeyHeader(service)
  if (rawBody) return { headers: { ...headers, ...key }, body: new Uint8Array(rawBody) }
  if (formDataFields) {
    // The form's own type carries its boundary.
    const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type')
    return { headers: { ...Object.fromEntries(others), ...key }, body: formOf(formDataFields) }
  }
  const isRecord = typeof body === 'object'
  const type: Record<string, string> =
    isRecord && !hasHeader(headers, 'content-type') ? { 'Content-Type': 'application/json' } : {}
  // Later entries win: the caller's headers replace the assumed type, and the stored key replaces
  // a header spelled the same.
  return { headers: { ...type, ...headers, ...key }, body: bodyText(body) }
}

/**
 * The usual method applies only where the request names none.
 */
const ask = (request: ApiProxyRequest, usual: string, signal?: AbortSignal) => {
  const address = browserKeyedAddress(request.service, request.url)
  return fetch(address, { method: request.method ?? usual, ...prepare(request), signal })
}

/**
 * An answer that is not JSON, such as an empty one, is handed on as its text.
 */
const jsonOrText = (text: string): unknown => attempt(() => JSON.parse(text), text)

export async function directRequest(request: ApiProxyRequest, signal?: AbortSignal): Promise<ApiAnswer> {
  const response = await ask(request, 'GET', signal)
  const body =
    request.responseType === 'arraybuffer'
      ? new Uint8Array(await response.arrayBuffer())
      : request.responseType === 'text'
        ? await response.text()
        : jsonOrText(await response.text())
  return { status: response.status, headers: Object.fromEntries(response.headers), body }
}

export async function directStreamRequest(request: StreamRequest): Promise<StreamAnswer> {
  const stop = new AbortController()
  const response = await ask(request, 'POST', stop.signal)
  const answer = {
    status: response.status,
    headers: Object.fromEntries(response.headers),
    // The signal covers the reading too, so this also ends a stream that is already running. The
    // broken read then arrives at onError.
    cancel: () => stop.abort(),
  }
  // A refusal is read whole, so the caller gets its message as the body and no callback is called.
  if (!response.ok || !response.body) return { ...answer, body: jsonOrText(await response.text()) }
  // Not awaited, because the caller needs status and cancel while pieces still arrive. Failures
  // end up in onError instead of a rejected promise.
  void readPieces(response.body, request)
  return { ...answer, body: undefined }
}

async function readPieces(body: ReadableStream<Uint8Array<ArrayBuffer>>, request: StreamRequest) {
  try {
    // The decoder holds back a character whose bytes are split between two pieces until the rest
    // has come.
    const reader = body.pipeThrough(new TextDecoderStream()).getReader()
    for (let piece = await reader.read(); !piece.done; piece = await reader.read())
      request.onChunk(piece.value)
    request.onEnd?.()
  } catch (error) {
    request.onError?.(error instanceof Error ? error.message : String(error))
  }
}
