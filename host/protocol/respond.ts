import { open, stat } from 'node:fs/promises'
import { normalize } from 'node:path'
import { Readable } from 'node:stream'
import { inTime } from '@/common/async'
import { attempt, messageOf } from '@/common/basics'
import { contentTypeOf, isDrawing, toLocalMediaUrl } from '@/common/media'
import { ffmpegHandler } from '@/host/media'
import { atDisk } from '@/platform/disks'
import type { SchemeAnswer } from '@/platform/shell'
import { fileOf, forwardOf } from './address'
import { type ByteRange, parseRange } from './range'

export interface MediaRequest {
  address: string
  method?: string
  /** The "Range" header. */
  range?: string | null
}

export interface MediaOptions {
  /** Fails for a path that may not be read. */
  validate?: (path: string) => Promise<unknown>
  log?: (message: string, value: unknown) => void
  /** Tells whether a missing file is there now. */
  restore?: (path: string) => Promise<boolean>
  /** Answers the path of a drawing's picture, whose longer side has so many pixels. */
  draw?: (path: string, side: number) => Promise<string>
}

/** Enough for small pictures, and for most films. */
const USUAL_SIDE = 2048

/** A player holds one of a few connections while it waits. */
const LONGEST_WAIT_MS = 20_000

const PIECE_BYTES = 256 * 1024

/** Several players read at once: a disk that stops answering must not hold each of them in the middle of a file. */
async function* piecesOf(path: string, { start, end }: ByteRange) {
  const file = await open(path)
  try {
    for (let at = start; at <= end; ) {
      const length = Math.min(PIECE_BYTES, end - at + 1)
      const { buffer, bytesRead } = await atDisk(path, () =>
        file.read(Buffer.allocUnsafe(length), 0, length, at),
      )
      if (bytesRead === 0) return
      yield buffer.subarray(0, bytesRead)
      at += bytesRead
    }
  } finally {
    // Not waited for: it ends with the last question.
    void file.close().catch(() => {})
  }
}

const refused = (status: number): SchemeAnswer => ({ status, headers: {} })

/** Answers a request for a local file straight from the disk. */
export async function respond(request: MediaRequest, options: MediaOptions = {}): Promise<SchemeAnswer> {
  const { validate, log = console.error, restore, draw } = options
  const [, moment] = /\?at=([\d.]+)$/.exec(request.address) ?? []
  const forward = moment ? null : forwardOf(request.address)
  if (forward) return { status: 307, headers: { Location: forward, 'Access-Control-Allow-Origin': '*' } }

  // Behind a link, ".." leads the system elsewhere than to what is tested.
  const path = attempt(() => normalize(fileOf(request.address)))
  if (path === undefined) return refused(400)
  if (/^(data|blob|https?):/.test(path)) {
    log('[local-media] Rejected non-file URL routed through local-media protocol:', path.slice(0, 80))
    return refused(400)
  }
  try {
    // As long as a sleeping disk takes to spin up: an export would fail without the film.
    await validate?.(path)
  } catch (error) {
    log('[local-media] Path validation failed:', messageOf(error))
    return refused(403)
  }
  const look = () => stat(path).catch(() => null)
  const facts =
    (await look()) ??
    (restore && (await inTime(restore(path), LONGEST_WAIT_MS, () => false)) ? await look() : null)
  if (!facts?.isFile()) return refused(404)
  if (moment) {
    const frame = await ffmpegHandler.extractFrame(path, { atS: Number(moment) })
    if (!frame.success) return refused(415)
    const headers = { 'Content-Type': frame.mimeType, 'Access-Control-Allow-Origin': '*' }
    return { status: 200, headers, body: Readable.from([Buffer.from(frame.base64, 'base64')]) }
  }
  if (draw && isDrawing(path)) {
    const side = Number(/\?side=(\d+)$/.exec(request.address)?.[1] ?? USUAL_SIDE)
    const picture = await draw(path, side).catch((error) =>
      log('[local-media] No picture:', messageOf(error)),
    )
    return picture ? respond({ ...request, address: toLocalMediaUrl(picture)! }) : refused(415)
  }

  const { size } = facts
  const headers: Record<string, string> = {
    'Content-Type': contentTypeOf(path),
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': '*',
    'Last-Modified': facts.mtime.toUTCString(),
  }
  const range = parseRange(request.range, size)
  if (range === 'unmet') return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` } }

  const wanted = range ?? { start: 0, end: size - 1 }
  const length = wanted.end - wanted.start + 1
  headers['Content-Length'] = String(length)
  if (range) headers['Content-Range'] = `bytes ${wanted.start}-${wanted.end}/${size}`
  const hasBody = length > 0 && (request.method ?? 'GET').toUpperCase() !== 'HEAD'
  return {
    status: range ? 206 : 200,
    headers,
    body: hasBody
      ? Readable.from(piecesOf(path, wanted), { objectMode: false, highWaterMark: PIECE_BYTES })
      : undefined,
  }
}
