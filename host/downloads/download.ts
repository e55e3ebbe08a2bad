import { createWriteStream } from 'node:fs'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { contentTypeOf, isMessage } from '@/common/media'
import { openDownload, replaceFile } from '@/host/ground'
import { isSet, outsideOnly, placeOf } from '@/host/ground/http'

export const MAX_DOWNLOAD_SIZE = 100 * 1024 * 1024
export const MAX_STREAM_SIZE = 2 * 1024 * 1024 * 1024
const DOWNLOAD_IDLE_MS = 30_000

interface Limits {
  maxBytes?: number
  idleMs?: number
  /** A page is what is wanted; else it stands for a file that is gone. */
  acceptsPages?: boolean
  /** By a search, or on a page of others: no server of the own network is asked, also none that is set. */
  isFound?: boolean
}

const EMPTY = 'Der Server hat eine leere Datei geschickt.'
const PAGE =
  'Statt der Datei kam eine Webseite: Vielleicht gibt es die Datei nicht mehr, oder das Netz verlangt eine Anmeldung.'
const MESSAGE =
  'Statt der Datei kam eine Meldung des Servers: Vielleicht ist die Datei noch nicht fertig, oder es gibt sie nicht mehr.'

/** Drawings are texts, too. */
const isRecorded = (path: string) => /^(video|audio|image)\/(?!svg)/.test(contentTypeOf(path))

async function ask(
  wanted: string,
  { idleMs = DOWNLOAD_IDLE_MS, acceptsPages = false, isFound = false }: Limits,
) {
  const url = placeOf(wanted)
  // Services name addresses too. One that is set may run on this machine, and keep its files there.
  const isOwn = url !== wanted || (!isFound && isSet(new URL(url)))
  const headers = { 'User-Agent': 'Zerquillworks/1.0' }
  const answer = await openDownload(url, { headers, idleMs, ...(!isOwn && outsideOnly(url)) })
  if (acceptsPages || !/^text\/html\b/i.test(answer.headers['content-type'] ?? '')) return answer
  answer.on('error', () => {}).destroy()
  throw new Error(PAGE)
}

/** A wrong or hostile address must not fill the memory. */
export async function downloadToBuffer(
  url: string,
  limits: Limits = {},
): Promise<{ buffer: Buffer; contentType: string }> {
  const { maxBytes = MAX_DOWNLOAD_SIZE } = limits
  const answer = await ask(url, limits)
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of answer) {
    size += piece.length
    // Leaving the loop ends the transfer.
    if (size > maxBytes) throw new Error(`Download exceeds ${maxBytes / 1024 ** 2}MB limit`)
    pieces.push(piece)
  }
  if (size === 0) throw new Error(EMPTY)
  return { buffer: Buffer.concat(pieces, size), contentType: answer.headers['content-type'] ?? '' }
}

/** Loads beside the destination: what stands there is replaced by a whole file or not at all. */
export async function downloadToFile(
  url: string,
  destPath: string,
  limits: Limits = {},
): Promise<{ path: string; size: number }> {
  const { maxBytes = MAX_STREAM_SIZE } = limits
  let size = 0
  const count = new Transform({
    transform(piece: Buffer, _, next) {
      const isWrong = size === 0 && isRecorded(destPath) && isMessage(piece)
      size += piece.length
      if (isWrong) next(new Error(MESSAGE))
      else if (size > maxBytes) next(new Error(`Download exceeds ${maxBytes / 1024 ** 3}GB limit`))
      else next(null, piece)
    },
  })
  await replaceFile(destPath, async (part) => {
    await pipeline(await ask(url, limits), count, createWriteStream(part))
    if (size === 0) throw new Error(EMPTY)
  })
  return { path: destPath, size }
}
