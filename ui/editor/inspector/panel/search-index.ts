import { TEXT_SUBCATEGORIES } from '@/ui/editor/tables'

/** Words that lead from the search field to a place of the inspector. */
export interface SearchIndexEntry {
  category: string
  sub?: string
  keywords: readonly string[]
}

const words = (text: string) => text.split(' ')
const ofTexts = (sub: string, keywords: string): SearchIndexEntry => ({
  category: TEXT_SUBCATEGORIES,
  sub,
  keywords: words(keywords),
})

export const INSPECTOR_SEARCH_INDEX: readonly SearchIndexEntry[] = [
  {
    category: 'video',
    sub: 'simple',
    keywords: words('transform position skalierung größe rotation drehung deckkraft opacity'),
  },
  { category: 'video', sub: 'effekte', keywords: words('effekte effekt filter preset unschärfe blur') },
  ofTexts(
    'inhalt',
    'text inhalt titel transform position skalierung rotation drehung deckkraft rahmen zeilen spalten textbox pfad bogen kreis welle spirale wortfarbe wörter',
  ),
  ofTexts(
    'stil',
    'stil vorlage schrift schriftart font größe fett kursiv farbe verlauf kontur rand outline schatten leuchten glow hintergrund kasten box zeilenhöhe zeichenabstand tiefe 3d',
  ),
  ofTexts(
    'animation',
    'animation einblenden ausblenden kombo schleife schreibmaschine typewriter nacheinander',
  ),
  ofTexts('animator', 'animator buchstaben zeichen stagger wave'),
]

/** The first place of these categories that has the text, none when the current one has it too. */
export function findSearchPlace(
  search: string,
  categories: readonly string[],
  current: { category: string; tab?: string },
): SearchIndexEntry | null {
  const wanted = search.trim().toLowerCase()
  if (!wanted) return null
  const found = INSPECTOR_SEARCH_INDEX.filter(
    ({ category, keywords }) =>
      categories.includes(category) && keywords.some((keyword) => keyword.includes(wanted)),
  )
  const isHere = found.some(
    ({ category, sub }) => category === current.category && (!sub || sub === current.tab),
  )
  return isHere ? null : (found[0] ?? null)
}
