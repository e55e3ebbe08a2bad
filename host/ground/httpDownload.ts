import type { IncomingMessage } from 'node:http'
import { send } from './http'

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
  { headers, signal, maxRedirects = 5, idleMs = 30_000 }: DownloadOptions = {},
): Promise<IncomingMessage> {
  const answer = await send({ url, headers, signal, redirects: maxRedirects, silence: idleMs })
  if (answer.status === 200) return answer.body
  answer.body.on('error', () => {}).destroy()
  throw new Error(`Download failed: HTTP ${answer.status}`)
}
