import http, { type ClientRequest, type IncomingMessage } from 'node:http'
import https from 'node:https'
import { StringDecoder } from 'node:string_decoder'

export interface OutgoingRequest {
  url: string
  method: string
  headers: Record<string, string>
  body?: string | Buffer
  /** Names of the headers that carry the service's key. */
  secretHeaders: readonly string[]
}

const MOST_REDIRECTS = 10

/** A key is only for the host it was meant for, and only while nobody else can read along. */
function withoutSecretFor(request: OutgoingRequest, location: string): OutgoingRequest {
  const from = new URL(request.url)
  const to = new URL(location)
  const isSafe = to.host === from.host && !(from.protocol === 'https:' && to.protocol !== 'https:')
  if (isSafe) return { ...request, url: location }
  const secret = new Set(request.secretHeaders.map((name) => name.toLowerCase()))
  const headers = Object.entries(request.headers).filter(([name]) => !secret.has(name.toLowerCase()))
  return { ...request, url: location, headers: Object.fromEntries(headers), secretHeaders: [] }
}

/** Where a value is set, other spellings of the same header give way. */
export function setHeader(
  headers: Record<string, string>,
  name: string,
  value: string,
): Record<string, string> {
  const others = Object.entries(headers).filter(([key]) => key.toLowerCase() !== name.toLowerCase())
  return { ...Object.fromEntries(others), [name]: value }
}

/** The length that the caller named may be that of another form of the body. */
function withLength(headers: Record<string, string>, body?: string | Buffer): Record<string, string> {
  return body === undefined ? headers : setHeader(headers, 'Content-Length', String(Buffer.byteLength(body)))
}

/** Sends a request, follows its redirects and answers as soon as the final answer begins. */
export async function send(
  request: OutgoingRequest,
  onRequest: (request: ClientRequest) => void = () => {},
): Promise<IncomingMessage> {
  let next = request
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const { url, method, headers, body } = next
    const address = new URL(url)
    const response = await new Promise<IncomingMessage>((resolve, reject) => {
      const client = (address.protocol === 'https:' ? https : http).request(
        address,
        { method, headers: withLength(headers, body) },
        resolve,
      )
      onRequest(client)
      client.on('error', reject)
      client.end(body)
    })
    const { statusCode = 0 } = response
    const { location } = response.headers
    if (statusCode < 300 || statusCode > 399 || !location) return response
    response.resume()
    next = withoutSecretFor(next, location)
  }
  throw new Error('Too many redirects')
}

export async function readAll(response: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = []
  for await (const piece of response) pieces.push(piece as Buffer)
  return Buffer.concat(pieces)
}

/** Hands on the text as it comes; a character that is cut in two waits for its rest. */
export async function readPieces(response: IncomingMessage, onText: (text: string) => void): Promise<void> {
  const decoder = new StringDecoder('utf8')
  for await (const piece of response) {
    const text = decoder.write(piece as Buffer)
    if (text) onText(text)
  }
  const rest = decoder.end()
  if (rest) onText(rest)
}

export const headersOf = (response: IncomingMessage): Record<string, string> =>
  Object.fromEntries(
    Object.entries(response.headers).map(([name, value]) => [
      name,
      Array.isArray(value) ? value.join(', ') : (value ?? ''),
    ]),
  )

export function bodyAs(responseType: string | undefined, bytes: Buffer): unknown {
  if (responseType === 'arraybuffer') return bytes
  const text = bytes.toString('utf8')
  if (responseType === 'text') return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
