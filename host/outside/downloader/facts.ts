import type { VideoFacts } from '@/host/bridge'
import { createSharedWork } from '@/host/ground'
import { type RunSteps, runDownloader, type SetupPhase } from './run'

const FACTS_WITHIN_MS = 60_000
/** The addresses of a page's films stay good for longer. */
const KEPT_MS = 10 * 60_000
const MOST_KEPT = 30

interface SheetFormat {
  format_note?: string
  width?: number
  height?: number
  fps?: number
  rows?: number
  columns?: number
  fragments?: { url: string; duration?: number }[]
}

/** What the downloader tells: much of it under the same names as we do. */
export interface Page extends Partial<VideoFacts> {
  _type?: string
  webpage_url?: string
  thumbnails?: { url: string; width?: number; preference?: number }[]
  uploader?: string
  view_count?: number
  is_live?: boolean
  formats?: SheetFormat[]
  entries?: (Page | null)[]
}

/** The largest picture; where none tells its size, the last, since they come from small to large. */
export function widestThumbnail({ thumbnail = '', thumbnails = [] }: Page): string {
  const sized = thumbnails.filter(({ width }) => width).sort((a, b) => b.width! - a.width!)
  return sized[0]?.url ?? (thumbnail || (thumbnails.at(-1)?.url ?? ''))
}

export const factsOf = (page: Page, link = ''): VideoFacts => ({
  id: page.id ?? '',
  title: page.title ?? '',
  description: page.description ?? '',
  duration: page.duration ?? 0,
  url: page.webpage_url ?? (page.url || link),
  thumbnail: widestThumbnail(page),
  width: page.width ?? null,
  height: page.height ?? null,
  channel: page.channel ?? page.uploader ?? '',
  heatmap: page.heatmap ?? [],
  language: page.language ?? '',
})

interface ReadPage {
  page: Page
  json: string
}

const kept = new Map<string, ReadPage & { readAt: number }>()
const share = createSharedWork<ReadPage, SetupPhase>()

/**
 * All that the downloader knows of one video. Its facts, its pictures and its film are asked for one after another,
 * and a site takes whoever reads a page three times for a robot.
 */
export async function readPage(
  link: string,
  { signal, onPhase }: Pick<RunSteps, 'signal' | 'onPhase'> = {},
): Promise<ReadPage> {
  const known = kept.get(link)
  if (known && Date.now() - known.readAt < KEPT_MS) return known
  const work = async (steps: { signal: AbortSignal; onProgress: (phase: SetupPhase) => void }) => {
    const read = await readAnew(link, { signal: steps.signal, onPhase: steps.onProgress })
    kept.delete(link)
    if (!read.page.is_live) kept.set(link, { ...read, readAt: Date.now() })
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!)
    return read
  }
  return share(link, work, { signal, onProgress: onPhase })
}

/** A list of many would be read for minutes. */
async function readAnew(link: string, steps: RunSteps): Promise<ReadPage> {
  const args = ['--dump-single-json', '--no-playlist', '--flat-playlist', '--playlist-items', '1', '--', link]
  const json = await runDownloader(args, { timeoutMs: FACTS_WITHIN_MS, ...steps })
  const page = JSON.parse(json) as Page
  if (page._type === 'playlist') throw new Error('not one video (a channel, playlist or profile)')
  return { page, json }
}
