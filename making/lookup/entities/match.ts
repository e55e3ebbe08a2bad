import { oneLine } from '@/common/basics'
import { entitySearchTerms, type LookedUpEntity } from './terms'

const STOP_WORDS = new Set(
  'the and for with from into onto der die das den dem des und von vom zum zur ein eine of in on at to a an'.split(
    ' ',
  ),
)

const tokensOf = (text: string): string[] =>
  text
    .replace(/\([^)]*\)/g, ' ')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter((token) => token.length >= 3 && !STOP_WORDS.has(token))
    .map((token) => token.replace(/ies$/, 'y').replace(/e?s$/, ''))

interface LookupAnswer {
  title?: string
  summary?: string
  description?: string
  query?: string
}

/** Whether an encyclopedia's answer is about this entity, and not about a namesake. */
export function lookupMatchesEntity(entity: LookedUpEntity, answer: LookupAnswer): boolean {
  const title = oneLine((answer.title ?? '').replace(/\([^)]*\)/g, ' '))
  const summary = (answer.summary || answer.description || '').slice(0, 400)
  const { name, id, role, occupation } = entity
  const meant = new Set(
    [name, id?.replaceAll('_', ' '), role, occupation, ...entitySearchTerms(entity), answer.query].flatMap(
      (text) => tokensOf(text ?? ''),
    ),
  )
  if (!tokensOf(`${title} ${summary}`).some((token) => meant.has(token))) return false
  if (entity.real || tokensOf(title).join(' ') === tokensOf(name ?? '').join(' ')) return true
  // A page on somebody or something with a name is not about a thing of that kind.
  return !title
    .split(' ')
    .slice(1)
    .some((word) => /^\p{Lu}/u.test(word) && !STOP_WORDS.has(word.toLowerCase()))
}
