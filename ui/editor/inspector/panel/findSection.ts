import type { ClipType } from '@/common/project'
import { sectionsAt } from '../sections/registry'

const inWords = (text: string) => text.toLowerCase().split(/\s+/)

/**
 * The first place of these categories with a section that is found by the text, none when the current one has such a
 * section too. Words that begin with it count before those that only hold it.
 */
export function findSectionPlace(
  search: string,
  clipType: ClipType,
  categories: readonly string[],
  current: { category: string; tab?: string },
): { category: string; tab?: string } | null {
  if (!search.trim()) return null
  const wanted = inWords(search.trim())
  const sections = categories.flatMap((category) => sectionsAt(clipType, category))
  const having = (fits: (known: string, word: string) => boolean) =>
    sections.filter(({ words }) => {
      const known = inWords([words].flat().join(' '))
      return wanted.every((word) => known.some((one) => fits(one, word)))
    })
  const beginning = having((known, word) => known.startsWith(word))
  const found = beginning.length > 0 ? beginning : having((known, word) => known.includes(word))
  const isHere = found.some(({ category, tab }) => category === current.category && tab === current.tab)
  return isHere ? null : (found[0] ?? null)
}
