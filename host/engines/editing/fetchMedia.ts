import { createWriteStream } from 'node:fs'
import { extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { toLocalMediaUrl } from '@/common/media'
import type { ExportTimelinePayload } from '@/common/project'
import { createSerialQueue, messageOf, openDownload } from '@/host/ground'

interface FetchOptions {
  /** Where the files go; whoever made it removes it. */
  folder: string
  log(message: string): void
  signal?: AbortSignal
}

const TOGETHER = 4
const PLACES = new Set(['url', 'src', 'path'])

const isAway = (name: string, value: unknown): value is string =>
  PLACES.has(name) && typeof value === 'string' && /^https?:\/\//.test(value)

/** Servers say what a file is where its address does not. */
const extensionOf = (address: string, type = '') =>
  /^\.\w{1,5}$/.exec(extname(new URL(address).pathname))?.[0] ??
  /^(?:video|audio|image)\/(\w{1,5})\b/.exec(type)?.[1]?.replace(/^/, '.') ??
  ''

/**
 * The timeline with copies of the media that it names by web addresses: pages may read the pictures and
 * sounds of another server only where that one allows it. What can't be fetched keeps its address.
 */
export async function withFetchedMedia(
  timeline: ExportTimelinePayload,
  { folder, log, signal }: FetchOptions,
): Promise<ExportTimelinePayload> {
  const files = new Map<string, string>()
  const { tracks, media } = timeline
  JSON.stringify({ tracks, media }, (name, value) => {
    if (isAway(name, value)) files.set(value, '')
    return value
  })
  const queue = createSerialQueue(TOGETHER)
  const fetchOne = async (address: string, index: number) => {
    try {
      const answer = await openDownload(address, { signal })
      const file = join(folder, `${index}${extensionOf(address, answer.headers['content-type'])}`)
      await pipeline(answer, createWriteStream(file), { signal })
      files.set(address, file)
    } catch (error) {
      signal?.throwIfAborted()
      log(`${address} could not be fetched: ${messageOf(error)}`)
    }
  }
  await Promise.all([...files.keys()].map((address, index) => queue.enqueue(() => fetchOne(address, index))))
  const own = (name: string, value: unknown) => {
    const file = isAway(name, value) && files.get(value)
    if (!file) return value
    return name === 'path' ? file : toLocalMediaUrl(file)
  }
  return { ...timeline, ...JSON.parse(JSON.stringify({ tracks, media }, own)) }
}
