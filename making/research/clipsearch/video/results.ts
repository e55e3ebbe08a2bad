/*
 * Brings YouTube finds from different searches into one shape and one list. Web results count as
 * videos when their link holds a video id; they get 0 or an empty string for what such a result
 * doesn't tell, and merging fills those gaps from the other lists.
 */
import type { FoundVideo } from '@/host/bridge'
import type { WebResult } from '@/making/lookup'

const SITE = 'www.youtube.com'
const PICTURES = 'i.ytimg.com'

/** The id in a link to one of the site's videos; null for all other links. */
export function youtubeId(link: string): string | null {
  // URL.parse gives null instead of throwing. `first` is then empty, so the `url!` below isn't
  // reached.
  const url = URL.parse(link)
  const host = url?.hostname.replace(/^(www|m|music)\./, '')
  const [, first = '', second = ''] = url?.pathname.split('/') ?? []
  const ofSite =
    first === 'watch' ? url!.searchParams.get('v') : /^(shorts|embed|live)$/.test(first) ? second : null
  const id = host === 'youtu.be' ? first : host === SITE.replace('www.', '') ? ofSite : null
  return id && /^[\w-]{11}$/.test(id) ? id : null
}

export function youtubeFromWeb(results: readonly WebResult[]): FoundVideo[] {
  const found = new Map<string, FoundVideo>()
  for (const { url, title, snippet } of results) {
    const id = youtubeId(url)
    if (!id || found.has(id)) continue
    found.set(id, {
      id,
      title: title.replace(/\s*[-–|]\s*YouTube\s*$/i, '').trim(),
      description: snippet,
      duration: 0,
      url: `https://${SITE}/watch?v=${id}`,
      thumbnail: `https://${PICTURES}/vi/${id}/hqdefault.jpg`,
      channel: '',
      views: 0,
    })
  }
  return [...found.values()]
}

/** Several lists as one: what one search doesn't tell of a video, another may. */
export function mergeVideos(...lists: readonly (readonly FoundVideo[])[]): FoundVideo[] {
  const merged = new Map<string, FoundVideo>()
  for (const video of lists.flat()) {
    // Lets a video known by id in one list and only by link in another end up under one key.
    const key = video.id || youtubeId(video.url) || video.url
    const known = merged.get(key)
    if (!key) continue
    // A copy, because later lists write into it. Earlier lists win; only empty or 0 fields are
    // filled.
    if (!known) merged.set(key, { ...video })
    else
      for (const field of ['duration', 'channel', 'views', 'description', 'thumbnail', 'title'] as const)
        if (!known[field]) Object.assign(known, { [field]: video[field] })
  }
  return [...merged.values()]
}
