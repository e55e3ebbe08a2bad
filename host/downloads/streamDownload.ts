/*
 * Streams a web file to disk without holding it in memory. The answer's body runs through a
 * counting stream into a partial file, which replaceFile puts in the place of the destination once
 * the load has succeeded. The status and the caller's `accept` are checked before the first byte
 * is written, so a refused answer never touches the disk.
 */
import { createWriteStream } from 'node:fs'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { attempt } from '@/common/basics'
import { replaceFile } from '@/host/ground'
import { type HttpAnswer, type HttpRequest, send } from '@/host/ground/http'

const TELL_MS = 500

export interface Received {
  received: number
  /** Null when the server does not say how much there is. */
  total: number | null
}

type StreamOptions = Pick<HttpRequest, 'signal' | 'silence' | 'permit' | 'lookup'> & {
  headers?: Record<string, string>
  maxRedirects?: number
  onProgress?: (progress: Received) => void
  /** Looks at the answer before anything is written; refuses it by throwing. */
  accept?: (answer: HttpAnswer) => void
}

/**
 * Passes the pieces on unchanged and counts them. The count is handed out as a function because it
 * still grows after this returns.
 */
function counter(total: number | null, onProgress: StreamOptions['onProgress']) {
  let received = 0
  let toldAt = Date.now()
  const tell = () => {
    // The listener's own trouble.
    attempt(() => onProgress?.({ received, total }))
  }
  const stream = new Transform({
    transform(piece: Buffer, _, next) {
      received += piece.length
      // The clock starts with the counter, so a download shorter than TELL_MS gets no report from
      // here, just the closing one after the pipeline.
      if (Date.now() - toldAt >= TELL_MS) {
        toldAt = Date.now()
        tell()
      }
      next(null, piece)
    },
  })
  return { stream, tell, received: () => received }
}

/** Loads a file of any size to its place: what stands there is always a whole download. */
export async function streamDownload(
  url: string,
  destPath: string,
  { headers, signal, maxRedirects = 5, onProgress, accept, ...request }: StreamOptions = {},
): Promise<{ bytes: number; contentType: string }> {
  if (!url) throw new Error('streamDownload: url required')
  if (!/^https?:\/\//i.test(url))
    throw new Error(`streamDownload: unsupported url scheme: ${url.slice(0, 12)}`)
  // Filled by `load`, which hands replaceFile no result of its own.
  let loaded = { bytes: 0, contentType: '' }
  const load = async (part: string) => {
    const answer = await send({ ...request, url, headers, signal, redirects: maxRedirects })
    const refuse = (error: unknown) => {
      // An unread body would keep the connection open. The empty listener catches an error that
      // comes out of the stream later, which would otherwise end the process.
      answer.body.on('error', () => {}).destroy()
      throw error
    }
    // The query is cut off because it may hold a key: `/gone?secret=1` is told as `/gone`.
    if (answer.status !== 200) refuse(new Error(`HTTP ${answer.status} downloading ${url.split('?')[0]}`))
    try {
      accept?.(answer)
    } catch (error) {
      refuse(error)
    }
    const length = answer.headers['content-length']
    // A missing length becomes null, while a length of "0" stays 0.
    const count = counter(length ? Number(length) : null, onProgress)
    await pipeline(answer.body, count.stream, createWriteStream(part))
    count.tell()
    loaded = { bytes: count.received(), contentType: answer.headers['content-type'] ?? '' }
  }
  await replaceFile(destPath, load, (file) => `${file}.part`).catch((error) => {
    // An abort can surface as various stream errors; callers get one message for all of them.
    throw signal?.aborted ? new Error('Aborted') : error
  })
  return loaded
}
