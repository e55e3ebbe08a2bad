import { wordsOf } from './sentences'

/** Somebody, something or a place; the id is a short word that a model gave, and others may have it too. */
export interface Named {
  id: string
  name: string
}

const ARTICLES = new Set('the a an der die das ein eine'.split(' '))
const partsOf = (name: string) => wordsOf(name.toLowerCase())

/** "Anna" can mean "Anna Berger", and "die Frau" anybody; "Anna Berger" is not "Anna", and "Hotel am Meer" no "Hotel". */
export function canMean(name: string, known: string): boolean {
  const [parts, knownParts] = [partsOf(name), partsOf(known)]
  return ARTICLES.has(parts[0] ?? '') || parts.every((part) => knownParts.includes(part))
}
