import type { Entity } from '../records'
import { letterWords } from '../words/motion'

/** What is looked up of a script's entities, and what came of it. */
export interface EntityLookup {
  query: string
  title: string
  summary: string
  source: string
}

type ResearchedEntity = Pick<Entity, 'name'> &
  Partial<Pick<Entity, 'id' | 'kind' | 'real'>> & { role?: string; occupation?: string }

const LEADING =
  /^(?:(?:an?|the|some|one|two|three|several|many|this|that|these|those|his|her|their|its|our|my|der|die|das|den|dem|des|ein|eine[nmrs]?)\s+)+/i
const TRAILING =
  /\s(?:with|that|which|who|whose|wearing|holding|carrying|standing|sitting|lying|on top of|next to|in front of|behind|under|near|from|for|mit|auf|neben|vor|hinter|unter)(?!\p{L}).*$/iu

/** Search terms from the exact to the general: "red vintage bicycle with a basket" ends with "bicycle". */
export function searchTermsOf(text?: string | null): string[] {
  const plain = (text ?? '')
    .replace(/\([^)]*\)/g, ' ')
    .replace(/["“”„'’]/g, '')
    .replace(/_+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[.,;:!?]+$/, '')
  const whole = plain.replace(LEADING, '').trim()
  const short = whole.replace(TRAILING, '').replace(/,.*$/, '').trim()
  const last = short.includes(' ') ? short.split(' ').at(-1)! : ''
  return [...new Set([whole, short, last])].filter((term) => term.length >= 3)
}

function entitySearchTerms({ kind, name, id, real, role, occupation }: ResearchedEntity): string[] {
  if (kind !== 'character') return searchTermsOf(name || id)
  return searchTermsOf(role || occupation || (real ? name : ''))
}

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
export function lookupMatchesEntity(entity: ResearchedEntity, answer: LookupAnswer): boolean {
  const title = (answer.title ?? '')
    .replace(/\([^)]*\)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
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
    .some((word) => /^\p{Lu}/u.test(word) && !STOP_WORDS.has(letterWords(word)[0] ?? ''))
}
