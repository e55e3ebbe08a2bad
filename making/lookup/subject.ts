import type { FoundPhoto } from './archive'
import { lookupCommons } from './commons'
import type { LookedUpEntity } from './entities/terms'
import type { FetchBytes } from './fetch'
import { type LoadedPhoto, loadPhoto } from './photo'
import { isFood, lookupOpenFoodFacts } from './products'
import { type Article, lookupWikipedia } from './wikipedia'

/** People are drawn as the script describes them; photos are for things and places. */
export const usesWebLookup = ({ kind }: Pick<LookedUpEntity, 'kind'>) => kind !== 'character'

interface PhotoSearch {
  page?: Pick<Article, 'description' | 'picture'> | null
  /** What it is searched by. */
  term: string
  /** Photos whose name says more may show something else. */
  whole: boolean
  fetchBytes: FetchBytes
  signal?: AbortSignal
}

/** Photos of a thing, where it is shown best first. */
export async function* photosOf(
  { name = '', real, descriptor }: LookedUpEntity,
  { page, term, whole, fetchBytes, signal }: PhotoSearch,
): AsyncGenerator<LoadedPhoto> {
  const isBought = real && isFood(page?.description, descriptor)
  const sources: (() => Promise<FoundPhoto | null>)[] = [
    async () => (isBought ? lookupOpenFoodFacts(name, { fetchBytes }) : null),
    () => lookupCommons(term, { fetchBytes, whole }),
    async () => page?.picture ?? null,
  ]
  for (const source of sources) {
    signal?.throwIfAborted()
    const found = await source().catch(() => null)
    const photo = found && (await loadPhoto(found, fetchBytes))
    if (photo) yield photo
  }
}

/** What a real, named thing is and looks like. */
export async function lookupSubject(
  entity: LookedUpEntity,
  { fetchBytes, language = 'en' }: { fetchBytes: FetchBytes | null; language?: string },
) {
  const name = entity.name?.trim()
  if (!entity.real || !name || !usesWebLookup(entity) || !fetchBytes) return null
  const page = await lookupWikipedia(name, { fetchBytes, language }).catch(() => null)
  const description = page?.description ?? ''
  for await (const photo of photosOf({ ...entity, name }, { page, term: name, whole: true, fetchBytes }))
    return { ...photo, description }
  return description ? { reference: null, source: null, url: null, credit: '', description } : null
}
