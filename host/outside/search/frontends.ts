import type { FoundVideo } from '@/host/bridge'
import { messageOf } from '@/host/ground'
import { askJson } from '@/host/ground/http'

/** Public servers that answer searches of the video site; others by `ZQ_VIDEO_FRONTENDS`, none by "off". */
const FRONTENDS = ['https://inv.nadeko.net', 'https://yewtu.be', 'https://invidious.nerdvpn.de']

const ANSWERS_WITHIN_MS = 6000
/** A server that failed is left alone for a while, so that not every search waits for it. */
const REST_MS = 10 * 60_000

interface Hit {
  type?: string
  title?: string
  videoId?: string
  author?: string
  description?: string
  viewCount?: number
  lengthSeconds?: number
  videoThumbnails?: { url: string; width?: number }[]
}

const resting = new Map<string, number>()

function frontends(): string[] {
  const own = process.env.ZQ_VIDEO_FRONTENDS?.trim()
  const servers = own ? own.split(',').map((address) => address.trim().replace(/\/+$/, '')) : FRONTENDS
  return servers.filter((server) => /^https?:/.test(server) && (resting.get(server) ?? 0) < Date.now())
}

const widest = (pictures: Hit['videoThumbnails'] = []) =>
  pictures.toSorted((a, b) => (b.width ?? 0) - (a.width ?? 0))[0]?.url ?? ''

const videoOf = (hit: Hit): FoundVideo => ({
  id: hit.videoId!,
  title: hit.title ?? '',
  description: hit.description ?? '',
  duration: hit.lengthSeconds ?? 0,
  url: `https://www.youtube.com/watch?v=${hit.videoId}`,
  thumbnail: widest(hit.videoThumbnails),
  channel: hit.author ?? '',
  views: hit.viewCount ?? 0,
})

/** What the first server says that answers; null when none does. */
export async function searchFrontends(words: string, signal?: AbortSignal): Promise<FoundVideo[] | null> {
  for (const server of frontends()) {
    try {
      const url = `${server}/api/v1/search?type=video&q=${encodeURIComponent(words)}`
      const hits = await askJson<Hit[]>({ url, within: ANSWERS_WITHIN_MS, signal })
      if (!Array.isArray(hits)) throw new Error('no list')
      return hits.filter(({ type, videoId }) => (type ?? 'video') === 'video' && videoId).map(videoOf)
    } catch (error) {
      signal?.throwIfAborted()
      resting.set(server, Date.now() + REST_MS)
      console.warn('[webSearch]', new URL(server).host, messageOf(error))
    }
  }
  return null
}
