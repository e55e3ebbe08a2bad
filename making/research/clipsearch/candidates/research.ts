import { getOrMake, oneLine } from '@/common/basics'
import { type FetchBytes, lookupMatchesEntity, searchWikipedia, wikipediaPagePictures } from '@/making/lookup'
import { unlessStopped } from '@/making/model'
import type { NamedResearch, WebSearchDeps } from '../deps/types'
import { inLane, type SearchSession } from '../session'
import { listTitle, slotLanguage, slotQueries, unique } from '../slot'
import type { InsertSlot } from '../types'

/** The encyclopedia's page on what a sentence names, with all its pictures; null without one. */
export async function resolveNamed(
  name: string,
  { fetchBytes, language = 'en' }: { fetchBytes: FetchBytes | null; language?: string },
): Promise<NamedResearch | null> {
  const asked = name.trim()
  if (!asked || !fetchBytes) return null
  let found: Pick<NamedResearch, 'title' | 'summary' | 'language' | 'matched' | 'picture'> | null = null
  for (const one of language === 'de' ? ['en', 'de'] : ['en']) {
    const page = await searchWikipedia(asked, { fetchBytes, language: one }).catch(() => null)
    if (!page) continue
    const { title, description: summary, picture } = page
    const matched = lookupMatchesEntity({ name: asked, real: true }, { title, summary, query: asked })
    if (!found || matched) found = { title, summary, language: one, matched, picture }
    if (matched) break
  }
  if (!found) return null
  const pictures = await wikipediaPagePictures(found.title, { fetchBytes, language: found.language }).catch(
    () => [],
  )
  return { ...found, pictures }
}

/** Looks up the list item or the subject that a slot names. */
export async function researchSlot(
  slot: InsertSlot,
  { research }: Pick<WebSearchDeps, 'research'>,
  session: SearchSession,
): Promise<NamedResearch | null> {
  if (!research) return null
  const title = listTitle(slot)
  const language = slotLanguage(slot)
  for (const name of unique([title, oneLine(slot.named)].filter(Boolean))) {
    const kind = (name === title && oneLine(slot.list_category)) || oneLine(slot.named_kind)
    const key = `${name.toLowerCase()}\0${language}`
    const found = await getOrMake(session.research, key, () =>
      inLane(session.lanes, 'wikipedia', () => research(name, { language, kind })).catch(
        unlessStopped(null, '[webClipSearch] research:'),
      ),
    )
    if (found?.title || found?.picture?.url || found?.pictures.length) return found
  }
  return null
}

export function withResearch(slot: InsertSlot, found: NamedResearch | null): InsertSlot {
  if (!found) return slot
  const research = { named: oneLine(slot.named), kind: oneLine(slot.named_kind), ...found }
  const title = research.title.trim()
  const queries = research.matched && title ? unique([title, ...slotQueries(slot)]) : slot.queries
  return { ...slot, research, queries }
}
