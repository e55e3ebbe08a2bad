import type { Misheard, WorldContext } from './records'

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Where one of some texts stands by itself, and not within another word. */
const wordsLike = (texts: readonly string[], behind = '') =>
  new RegExp(`(?<![\\p{L}\\p{N}])(?:${texts.map(escaped).join('|')})(?![\\p{L}\\p{N}])${behind}`, 'giu')

/** Puts in what was really said, where a word stands by itself. */
export const applyMisheard = (text: string, misheard: readonly Misheard[]): string =>
  misheard.reduce((now, entry) => {
    const [heard, meant] = [entry.heard?.trim(), entry.meant?.trim()]
    if (!heard || !meant || heard.toLowerCase() === meant.toLowerCase()) return now
    return now.replace(wordsLike([heard]), () => meant)
  }, text)

const LEAST_NAME = 3
/** "Pink" sings, "pink" is a colour. */
const withoutNames = (text: string, names: RegExp) =>
  text.replace(names, (found) => (/^\p{Ll}+\s*$/u.test(found) ? found : ''))

/**
 * Takes the names of real people, whom picture models would draw, out of how characters look; answers how many texts it
 * changed.
 */
export function stripRealNames(
  entities: { kind?: string; name?: string; figure?: string; descriptor?: string; wardrobe?: string }[],
  { who }: Pick<WorldContext, 'who'>,
  people: readonly { name: string; looks?: string }[] = [],
): number {
  const names = who
    .map(({ realPerson = '' }) => realPerson.trim())
    .filter((name) => name.length >= LEAST_NAME)
  if (names.length === 0) return 0
  const any = wordsLike(names, '\\s*(?:[:—–-]\\s*)?')
  let changed = 0
  for (const entity of entities.filter(({ kind }) => kind === 'character'))
    for (const field of ['descriptor', 'wardrobe'] as const) {
      const text = entity[field]?.trim() ?? ''
      const rest = withoutNames(text, any)
      if (rest === text) continue
      const person = people.find(({ name }) => name === entity.figure || name === entity.name)
      entity[field] =
        field === 'descriptor' && person?.looks ? person.looks : rest.replace(/ {2,}/g, ' ').trim()
      changed++
    }
  return changed
}
