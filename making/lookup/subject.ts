import type { FoundPhoto } from './archive'
import { lookupCommons } from './commons'
import type { LookedUpEntity } from './entities/terms'
import type { FetchBytes } from './fetch'
import { loadPhoto } from './photo'
import { isFood, lookupOpenFoodFacts } from './products'
import { lookupWikipedia } from './wikipedia'

/** People are drawn as the script describes them; photos are for things and places. */
export const usesWebLookup = ({ kind }: Pick<LookedUpEntity, 'kind'>) => kind !== 'character'

/** What a real, named thing is and looks like. */
export async function lookupSubject(
  entity: LookedUpEntity,
  { fetchBytes, language = 'en' }: { fetchBytes: FetchBytes | null; language?: string },
) {
  const name = entity.name?.trim()
  if (!entity.real || !name || !usesWebLookup(entity) || !fetchBytes) return null
  const page = await lookupWikipedia(name, { fetchBytes, language }).catch(() => null)
  const description = page?.description ?? ''
  const sources: (() => Promise<FoundPhoto | null>)[] = [
    async () => (isFood(description, entity.descriptor) ? lookupOpenFoodFacts(name, { fetchBytes }) : null),
    () => lookupCommons(name, { fetchBytes }),
    async () => page?.picture ?? null,
  ]
  for (const source of sources) {
    const found = await source().catch(() => null)
    const photo = found && (await loadPhoto(found, fetchBytes))
    if (photo) return { ...photo, description }
  }
  return description ? { reference: null, source: null, url: null, credit: '', description } : null
}
