import type { IncomingMessage } from 'node:http'
import { type HttpRequest, sendOnline } from './http'

interface DownloadOptions extends Pick<HttpRequest, 'permit' | 'lookup'> {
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
  { maxRedirects = 5, idleMs = 30_000, ...request }: DownloadOptions = {},
): Promise<IncomingMessage> {
  const answer = await sendOnline({ ...request, url, redirects: maxRedirects, silence: idleMs })
  if (answer.status === 200) return answer.body
  answer.body.on('error', () => {}).destroy()
  throw new Error(`Download failed: HTTP ${answer.status}`)
}
