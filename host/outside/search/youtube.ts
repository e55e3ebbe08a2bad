/*
 * Searches for videos by asking the front-end servers first and the downloader only if they give
 * no list at all. Both ways end in the same cut to the wanted number.
 */
import type { FoundVideo } from '@/host/bridge'
import { factsOf, type Page, runDownloader } from '../downloader'
import { searchFrontends } from './frontends'

const SEARCH_WITHIN_MS = 60_000

/** Channels and lists have no length, and their addresses name no video. */
const isVideo = (url: string) => /[?&]v=|\/shorts\/|\/video\//.test(url)

function videoOf(entry: Page): FoundVideo {
  const { id, title, description, duration, url, thumbnail, channel } = factsOf(entry)
  return { id, title, description, duration, url, thumbnail, channel, views: entry.view_count ?? 0 }
}

async function searchByDownloader(words: string, count: number, signal?: AbortSignal) {
  const args = ['--dump-single-json', '--flat-playlist', '--', `ytsearch${count}:${words}`]
  const { entries = [] } = JSON.parse(
    await runDownloader(args, { signal, timeoutMs: SEARCH_WITHIN_MS }),
  ) as Page
  return entries
    .filter((entry) => entry !== null)
    .map(videoOf)
    .filter(({ url }) => isVideo(url))
}

/** Searches the video site; nothing is loaded. */
export async function findVideos(query: string, count = 10, signal?: AbortSignal): Promise<FoundVideo[]> {
  const words = query.replace(/\s+/g, ' ').trim()
  if (!words) return []
  // Keeps the number within 1 to 50: 80 becomes 50, -3 becomes 1, and 0 or NaN becomes 10.
  const most = Math.min(50, Math.max(1, Math.round(count) || 10))
  // An empty list from the front ends counts as an answer; only null or undefined leads on to the
  // downloader.
  const found = (await searchFrontends(words, signal)) ?? (await searchByDownloader(words, most, signal))
  return found.slice(0, most)
}
