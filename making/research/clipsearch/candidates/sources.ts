import { getOrMake, pick } from '@/common/basics'
import type { StockClients, StockItem } from '@/making/stock'
import type { WebSearchDeps } from '../deps/types'
import { askSource, type SearchSession } from '../session'
import { keywords, unique } from '../slot'
import type { ClipCandidate, ResearchPicture, Wish } from '../types'
import { siteOf, TIKTOK, tiktokAccount } from './sites'

type Found = Omit<ClipCandidate, 'key' | 'query'>

interface Source {
  finds: Wish
  search(deps: WebSearchDeps, phrase: string, session: SearchSession): Promise<Found[]>
}

const STOCK_HITS = 15

export const stockFound =
  (kind: Wish) =>
  (stock: StockItem): Found => ({
    kind,
    source: stock.source === 'pixabay' ? 'Pixabay' : 'Pexels',
    ...pick(stock, ['title', 'width', 'height', 'duration']),
    description: '',
    url: stock.sourceUrl || stock.downloadUrl,
    mediaUrl: stock.downloadUrl,
    thumbnail: stock.thumbnail ?? null,
    stock,
  })

export const archiveFound = (source: string, description: string, picture: ResearchPicture): Found => ({
  kind: 'picture',
  source,
  title: picture.title ?? '',
  description,
  url: picture.page || picture.url,
  mediaUrl: picture.url,
  thumbnail: picture.thumbnail || picture.url,
  ...pick(picture, ['width', 'height', 'credit']),
})

const library = (finds: Wish, name: keyof Omit<StockClients, 'importStockAsset'>): Source => ({
  finds,
  async search(deps, phrase, session) {
    const hits = await askSource(session, name, async () => {
      const page = await deps[name]?.(phrase, 1, STOCK_HITS)
      return page && ('images' in page ? page.images : page.videos)
    })
    return hits.map(stockFound(finds))
  },
})

/** An archive finds nothing for many words: they become fewer from the end, but never a single one of several. */
function commonsTries(phrase: string): string[] {
  const words = keywords(phrase)
  const shorter = words.map((_, at) => words.slice(0, words.length - at).join(' '))
  const all = unique([phrase, ...shorter])
  return all.length > 1 ? all.slice(0, -1) : all
}

/** In the order in which their finds stand in the list. */
const SOURCES: readonly Source[] = [
  {
    finds: 'video',
    async search({ youtube }, phrase, session) {
      const hits = await askSource(session, 'youtube', async () => youtube?.(phrase))
      return hits.map((hit) => ({
        kind: 'video',
        source: 'YouTube',
        title: hit.title,
        description: hit.description || '',
        url: hit.url,
        thumbnail: hit.thumbnail || null,
        duration: Number(hit.duration) || 0,
        channel: hit.channel || '',
      }))
    },
  },
  {
    finds: 'video',
    async search({ searchWeb }, phrase, session) {
      const hits = await askSource(session, 'searchWeb', async () => searchWeb?.(`site:${TIKTOK} ${phrase}`))
      return hits.flatMap(({ url, title, snippet }) => {
        const [link = ''] = url.split('?')
        const channel = tiktokAccount(link)
        const more = { title: title || '', description: snippet || '', thumbnail: null, duration: 0 }
        return channel ? { kind: 'video' as const, source: 'TikTok', url: link, channel, ...more } : []
      })
    },
  },
  {
    finds: 'picture',
    async search({ ddgImages }, phrase, session) {
      const hits = await askSource(session, 'ddgImages', async () => ddgImages?.(phrase))
      return hits.map((hit) => ({
        kind: 'picture',
        source: 'Web-Bild',
        title: hit.title || '',
        description: hit.page || '',
        url: hit.page || hit.image,
        mediaUrl: hit.image,
        thumbnail: hit.thumbnail || hit.image,
        width: hit.width,
        height: hit.height,
        site: siteOf(hit.page || hit.image),
      }))
    },
  },
  {
    finds: 'picture',
    async search({ commons }, phrase, session) {
      for (const words of commonsTries(phrase)) {
        const hits = await askSource(session, 'commons', async () => commons?.(words))
        if (hits.length > 0) return hits.map((hit) => archiveFound('Wikimedia', hit.credit, hit))
      }
      return []
    },
  },
  {
    finds: 'picture',
    async search({ wikipedia }, phrase, session) {
      const hits = await askSource(session, 'wikipedia', async () => {
        const page = await wikipedia?.(phrase)
        return page?.picture ? [{ ...page, picture: page.picture }] : []
      })
      return hits.map(({ title, description, picture: { url, credit } }) =>
        archiveFound('Wikipedia', description, { title, url, credit }),
      )
    },
  },
  library('picture', 'searchPexelsImages'),
  library('picture', 'searchPixabayImages'),
  library('video', 'searchPexelsVideos'),
  library('video', 'searchPixabayVideos'),
]

/** What the sources find for a phrase, one list for each; several slots that ask the same share the search. */
export function phraseResults(
  deps: WebSearchDeps,
  phrase: string,
  session: SearchSession,
  want: Wish,
): Promise<readonly (readonly Found[])[]> {
  const known = session.phrases.get(phrase)
  const isWanted = ({ finds }: Source) => want === 'video' || finds === 'picture'
  if (known) return known.then((lists) => lists.filter((_, at) => isWanted(SOURCES[at]!)))
  const key = want === 'picture' ? `picture\0${phrase}` : phrase
  return getOrMake(session.phrases, key, () =>
    Promise.all(SOURCES.filter(isWanted).map((source) => source.search(deps, phrase, session))),
  )
}
