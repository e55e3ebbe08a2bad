/** Words that lead from the search field to a place of the inspector. */
export interface SearchIndexEntry {
  category?: string
  sub?: string
  subVar?: 'video' | 'audio' | 'text'
  keywords: readonly string[]
}

export const INSPECTOR_SEARCH_INDEX: readonly SearchIndexEntry[] = [
  {
    category: 'video',
    sub: 'simple',
    subVar: 'video',
    keywords: ['transform', 'position', 'skalierung', 'größe', 'rotation', 'drehung', 'deckkraft', 'opacity'],
  },
  {
    category: 'video',
    sub: 'effekte',
    subVar: 'video',
    keywords: ['effekte', 'effekt', 'filter', 'preset', 'unschärfe', 'blur'],
  },
]

/** The first place that has the text, none when the current one has it too. */
export function findSearchPlace(search: string, category: string, tab: string | undefined) {
  const wanted = search.trim().toLowerCase()
  if (!wanted) return null
  const found = INSPECTOR_SEARCH_INDEX.filter(({ keywords }) =>
    keywords.some((keyword) => keyword.includes(wanted)),
  )
  const isHere = found.some((entry) => entry.category === category && (!entry.sub || entry.sub === tab))
  return isHere ? null : (found[0] ?? null)
}
