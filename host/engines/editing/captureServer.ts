import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { isRecord, messageOf } from '@/common/basics'
import { intraCacheDir, isBusy, runCaptureExclusive, surfaceOf } from '@/host/export'
import { systemFolder } from '@/host/paths'
import { folderOfProcess, removeFolder, type Shell } from '@/platform/shell'
import { withFetchedMedia } from './fetchMedia'

export const MAX_BODY_BYTES = 64 * 1024 * 1024

type Log = (text: string) => void
type CaptureJob = Parameters<typeof runCaptureExclusive>[0]

interface CaptureServerOptions {
  /** Asked at each film: the windows that draw it live there. */
  shell: () => Shell | null
  logger?: Log
}

export interface CaptureServer {
  /** The door's address, with a slash at its end. */
  url: string
  /** Whoever asks must bring it: a job names any file to write. */
  token: string
  /** Takes no more requests, breaks off the film that is being made, and comes back when all have ended. */
  close(): Promise<void>
}

class TooLargeError extends Error {}

async function readBody(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length
    if (size > MAX_BODY_BYTES) throw new TooLargeError()
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString('utf8')
}

/** The lines of one answer; after its end both do nothing. */
function ndjsonStream(response: ServerResponse) {
  let hasEnded = false
  const line = (event: object) => `${JSON.stringify(event)}\n`
  return {
    write(event: object) {
      if (!hasEnded) response.write(line(event))
    },
    end(event?: object) {
      if (hasEnded) return
      hasEnded = true
      response.end(event && line(event))
    },
  }
}

function jobOf(body: unknown): CaptureJob {
  if (!isRecord(body) || !isRecord(body.timeline)) throw new Error('timeline is missing')
  const { timeline, width, height, fps, codec, outputPath, jobId } = body as unknown as CaptureJob
  if (typeof outputPath !== 'string' || !outputPath) throw new Error('outputPath is missing')
  const canvas = timeline.canvasSettings as CaptureJob['timeline']['canvasSettings'] | undefined
  const isCanvas = !canvas || (width === canvas.width && height === canvas.height)
  const surface = surfaceOf(
    { width, height, scaleTo: isCanvas ? null : { width, height } },
    timeline as never,
  )
  // What pages can't draw, such as H.265 or halves of pictures, comes from copies, as in every export.
  return { ...surface, fps, codec, outputPath, jobId, intraCacheDir: intraCacheDir() }
}

/** The door through which the editing backend has its films made by the editor itself. */
export async function createCaptureServer({ shell, logger }: CaptureServerOptions): Promise<CaptureServer> {
  const log: Log = logger ?? ((text) => console.log(`[duz-capture] ${text}`))
  const token = randomBytes(32).toString('hex')
  const ending = new AbortController()
  /** Films whose media are on their way here. */
  let awaited = 0

  const isAllowed = ({ headers }: IncomingMessage) => {
    const given = Buffer.from(/^Bearer (.*)$/.exec(headers.authorization ?? '')?.[1] ?? '')
    return given.length === token.length && timingSafeEqual(given, Buffer.from(token))
  }

  const capture = async (body: unknown, response: ServerResponse) => {
    response.writeHead(200, { 'Content-Type': 'application/x-ndjson', 'Cache-Control': 'no-cache' })
    response.flushHeaders()
    const stream = ndjsonStream(response)
    let folder: string | undefined
    try {
      const windows = shell()
      if (!windows) throw new Error('the application has no windows yet')
      const job = jobOf(body)
      const { signal } = ending
      folder = await folderOfProcess(systemFolder('userData'), 'duz-media')
      awaited++
      const timeline = await withFetchedMedia(job.timeline, { folder, log, signal }).finally(() => awaited--)
      await runCaptureExclusive({ ...job, timeline }, stream, log, { shell: windows, signal })
      stream.end()
    } catch (error) {
      log(`capture failed: ${error instanceof Error ? error.stack : error}`)
      stream.end({ event: 'error', message: messageOf(error) })
    } finally {
      if (folder) await removeFolder(folder)
    }
  }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const refuse = (status: number, text: string) => {
      response
        .writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8', Connection: 'close' })
        .end(text)
    }
    if (request.method !== 'POST') return refuse(405, 'method not allowed')
    if (!isAllowed(request)) return refuse(403, 'forbidden')
    if (awaited > 0 || isBusy()) return refuse(409, 'a capture is already running')
    let body: unknown
    try {
      body = JSON.parse(await readBody(request))
    } catch (error) {
      if (error instanceof TooLargeError) return refuse(400, 'request body too large')
      return refuse(400, `invalid JSON body: ${messageOf(error)}`)
    }
    await capture(body, response)
  }

  const server = createServer((request, response) => {
    // The one who asked may leave; the film is made all the same.
    response.on('error', () => {})
    answer(request, response).catch((error) => {
      log(`request failed: ${messageOf(error)}`)
      response.destroy()
    })
  })
  // A film takes longer than any usual request.
  server.requestTimeout = 0
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  log(`capture server listening on ${url}`)
  return {
    url,
    token,
    close() {
      // Nobody waits for this film any more.
      ending.abort()
      server.closeIdleConnections()
      return new Promise((resolve) => server.close(() => resolve()))
    },
  }
}
