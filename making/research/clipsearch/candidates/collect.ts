import { wikipediaArticle } from '@/making/lookup'
import type { WebSearchDeps } from '../deps/types'
import { askSource, candidateAddress, type SearchSession } from '../session'
import { slotQueries, slotWant } from '../slot'
import type { ClipCandidate, InsertSlot, ResearchPicture } from '../types'
import { fromWatermarkSite, siteOf } from './sites'
import { archiveFound, phraseResults } from './sources'

/** Where Openverse's pictures stand among the lists of the sources. */
const BEHIND_WEB_PICTURES = { video: 3, picture: 1 }

/** The pictures of the page that the slot's subject has. */
function researched({ research }: InsertSlot): Omit<ClipCandidate, 'key'>[] {
  if (!research) return []
  const { title, named, language, matched, picture, pictures } = research
  const article = title ? wikipediaArticle(title, language === 'de' ? 'de' : 'en') : ''
  const name = title || named
  const found = (description: string, one: ResearchPicture) => ({
    ...archiveFound('Wikipedia', description, one),
    credit: one.credit || article,
    query: name,
    named: matched,
  })
  const lead = picture?.url ? [{ title: name, url: picture.url, credit: picture.credit }] : []
  return [
    ...lead.map((one) => found(`Lead picture of the Wikipedia page "${title}"`, one)),
    ...pictures
      .filter(({ url }) => url)
      .map((one) => found(title ? `On the Wikipedia page "${title}"` : '', one)),
  ]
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
