import { wikipediaArticle } from '@/making/lookup'
import type { WebSearchDeps } from '../deps/types'
import { askSource, candidateAddress, type SearchSession } from '../session'
import { slotQueries, slotWant } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'
import { fromWatermarkSite, siteOf } from './sites'
import { archiveFound, phraseResults } from './sources'

/** Where Openverse's pictures stand among the lists of the sources. */
const BEHIND_WEB_PICTURES = { video: 3, picture: 1 }

/** The pictures of the page that the slot's subject has. */
function researched({ research }: InsertSlot): Omit<ClipCandidate, 'key'>[] {
  if (!research) return []
  const { title, named, language, matched, picture, pictures } = research
  const article = title ? wikipediaArticle(title, language === 'de' ? 'de' : 'en') : ''
  const common = { kind: 'picture' as const, source: 'Wikipedia', query: title || named, named: matched }
  const lead = picture?.url
    ? [
        {
          ...common,
          title: title || named,
          description: `Lead picture of the Wikipedia page "${title}"`,
          url: picture.url,
          mediaUrl: picture.url,
          thumbnail: picture.url,
          credit: picture.credit || article,
        },
      ]
    : []
  const others = pictures
    .filter(({ url }) => url)
    .map((one) => ({
      ...common,
      title: one.title ?? '',
      description: title ? `On the Wikipedia page "${title}"` : '',
      url: one.page || one.url,
      mediaUrl: one.url,
      thumbnail: one.thumbnail || one.url,
      width: one.width,
      height: one.height,
      credit: one.credit || article,
    }))
  return [...lead, ...others]
}

/** Asks all sources for all phrases of a slot; the list has every address once. */
export async function collectCandidates(
  slot: InsertSlot,
  deps: WebSearchDeps,
  session: SearchSession,
): Promise<ClipCandidate[]> {
  const queries = slotQueries(slot)
  const want = slotWant(slot)
  const [first] = queries
  const [openverse, ...results] = await Promise.all([
    first ? askSource(session, 'openverse', async () => deps.openverse?.(first)) : [],
    ...queries.map((phrase) => phraseResults(deps, phrase, session, want)),
  ])
  const opened = openverse.map((hit) => ({
    ...archiveFound('Openverse', hit.tags ?? '', hit),
    site: siteOf(hit.url),
  }))
  const found = results.flatMap((lists, at) => {
    const all = at === 0 ? lists.toSpliced(BEHIND_WEB_PICTURES[want], 0, opened) : lists
    return all.flat().map((one) => ({ ...one, query: queries[at]! }))
  })

  const list = new Map<string, ClipCandidate>()
  for (const one of [...researched(slot), ...found]) {
    const address = candidateAddress(one)
    if (address && !list.has(address) && !fromWatermarkSite(one))
      list.set(address, { ...one, key: `c${list.size + 1}` })
  }
  return [...list.values()]
}
