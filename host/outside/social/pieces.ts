import { Transform } from 'node:stream'
import { withPatience } from '@/common/async'
import { openFile } from '@/host/ground'
import { type HttpAnswer, type HttpRequest, send } from '@/host/ground/http'
import { refusalOf } from './requests'
import type { Posting } from './types'

/** A multiple of what every platform counts in. */
export const PIECE_BYTES = 8 * 1024 ** 2
const SILENCE_MS = 120_000
/** A connection that breaks off, and a platform that is busy, get some more chances for a piece. */
const PAUSES_MS = [1000, 4000, 15_000, 60_000, 240_000]
const CHANGED = 'Die Videodatei hat sich während des Hochladens geändert.'

interface Upload {
  label: string
  url: string
  /** Where a platform counts in its own way. */
  pieces?: { start: number; end: number }[]
  /** Where the next piece begins; the end of this one otherwise. */
  nextStart?: (answer: HttpAnswer, end: number) => number
}

const sendPiece = (request: HttpRequest, signal: AbortSignal): Promise<HttpAnswer> =>
  withPatience(() => send({ ...request, signal, silence: SILENCE_MS, redirects: 0 }), {
    pauses: PAUSES_MS,
    signal,
    isPassing: () => true,
    isBusy({ status, body }) {
      const isBusy = status >= 500 || status === 429
      if (isBusy) body.on('error', () => {}).destroy()
      return isBusy
    },
  })

/** Sends a film piece by piece and tells how far it is; answers the last answer. */
export async function uploadInPieces(
  { video, size, signal, tell }: Posting,
  { label, url, pieces, nextStart }: Upload,
): Promise<HttpAnswer> {
  const file = await openFile(video.filePath)
  try {
    let start = 0
    for (;;) {
      const piece = pieces?.find((one) => one.start === start)
      const end = piece?.end ?? Math.min(size, start + PIECE_BYTES)
      const body = Buffer.alloc(end - start)
      const { bytesRead } = await file.read(body, 0, body.length, start)
      if (bytesRead < body.length || (await file.stat()).size > size) throw new Error(CHANGED)
      const headers = {
        'Content-Type': 'video/mp4',
        'Content-Range': `bytes ${start}-${end - 1}/${size}`,
      }
      const answer = await sendPiece({ url, method: 'PUT', headers, body }, signal)
      if (!answer.isOk && answer.status !== 308) throw await refusalOf(label, answer)
      start = answer.status === 308 && nextStart ? nextStart(answer, end) : end
      tell({ sent: start, total: size })
      if (start >= size) return answer
      answer.body.on('error', () => {}).destroy()
    }
  } finally {
    await file.close()
  }
}

/** Sends a film in one request, for platforms that take no pieces. */
export async function uploadWhole(
  { video, size, signal, tell }: Posting,
  { label, url, headers }: { label: string; url: string; headers: Record<string, string> },
): Promise<void> {
  let sent = 0
  const count = new Transform({
    transform(chunk: Buffer, _, next) {
      const before = Math.floor(sent / PIECE_BYTES)
      sent += chunk.length
      if (Math.floor(sent / PIECE_BYTES) > before || sent === size) tell({ sent, total: size })
      next(sent > size ? new Error(CHANGED) : null, chunk)
    },
  })
  const file = (await openFile(video.filePath)).createReadStream()
  file.on('error', (error) => count.destroy(error))
  const length = { ...headers, 'Content-Length': String(size) }
  const request = {
    url,
    method: 'POST',
    headers: length,
    body: file.pipe(count),
    signal,
    silence: SILENCE_MS,
  }
  const answer = await send(request).finally(() => file.destroy())
  if (!answer.isOk) throw await refusalOf(label, answer)
  answer.body.on('error', () => {}).destroy()
}
