import http from 'node:http'
import https from 'node:https'

interface DownloadOptions {
  headers?: Record<string, string>
  signal?: AbortSignal
  /** Redirects that are followed, the first request not counted. */
  maxRedirects?: number
  /** Ends a connection that carries nothing for so long; a slow one may take its time. */
  idleMs?: number
}

/** Asks for an address and follows its redirects; answers once a body with status 200 begins. */
export async function openDownload(
  url: string,
  { headers = {}, signal, maxRedirects = 5, idleMs = 30_000 }: DownloadOptions = {},
): Promise<http.IncomingMessage> {
  let address = new URL(url)
  for (let redirects = 0; ; redirects++) {
    if (redirects > maxRedirects) throw new Error('Too many redirects')
    const answer = await ask(address, headers, idleMs, signal)
    const status = answer.statusCode ?? 0
    if (status === 200) return answer
    answer.on('error', () => {}).resume()
    const { location } = answer.headers
    if (status < 300 || status > 399 || !location) throw new Error(`Download failed: HTTP ${status}`)
    const next = new URL(location, address)
    if (!/^https?:$/.test(next.protocol)) throw new Error(`Redirect to unsupported scheme: ${next.protocol}`)
    // What was meant for one server is not for another.
    if (next.origin !== address.origin) headers = withoutSecrets(headers)
    address = next
  }
}

function ask(address: URL, headers: Record<string, string>, idleMs: number, signal?: AbortSignal) {
  return new Promise<http.IncomingMessage>((resolve, reject) => {
    const { get } = address.protocol === 'https:' ? https : http
    let answer: http.IncomingMessage | undefined
    const request = get(address, { headers, timeout: idleMs, signal }, (response) => {
      answer = response
      resolve(response)
    })
    request.on('error', reject)
    request.on('timeout', () => {
      const silence = new Error(`no data for ${Math.round(idleMs / 1000)} s`)
      answer?.destroy(silence)
      request.destroy(silence)
    })
  })
}

const withoutSecrets = (headers: Record<string, string>) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !/^(authorization|cookie)$/i.test(name)))
