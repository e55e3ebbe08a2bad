import { FONTS } from './catalogueData'
import type { FontCategoryId } from './categories'
import { BUNDLED_FONT_WEIGHTS } from './shipped'

type GenericFamily = 'sans-serif' | 'serif' | 'cursive' | 'monospace'
type FontUse = 'heading' | 'subtitle' | 'body' | 'accent' | 'code'

export interface FontLibraryEntry {
  name: string
  category: FontCategoryId
  /** Short text that a picker draws in the font. */
  preview: string
  weights: number[]
  fallback: GenericFamily
  tags: string[]
  recommendedFor: FontUse[]
}

const FALLBACKS: Partial<Record<FontCategoryId, GenericFamily>> = {
  serif: 'serif',
  slab: 'serif',
  blackletter: 'serif',
  decorative: 'serif',
  stencil: 'serif',
  handwriting: 'cursive',
  script: 'cursive',
  retro: 'cursive',
  horror: 'cursive',
  comic: 'cursive',
  brush: 'cursive',
  monospace: 'monospace',
  pixel: 'monospace',
  barcode: 'monospace',
}

const group = <Value>(value: Value, names: string): [string, Value][] =>
  names.split(', ').map((name) => [name, value])

const OWN_FALLBACKS = new Map<string, GenericFamily>([
  ...group(
    'cursive' as const,
    'Lobster, Pacifico, Bangers, Permanent Marker, Hachi Maru Pop, Faster One, Fredericka the Great, Baloo 2, Comfortaa',
  ),
  ...group('serif' as const, 'Alfa Slab One, Vast Shadow, Rye, Uncial Antiqua'),
  ...group('sans-serif' as const, 'Raleway Dots, Stardos Stencil, Varela Round, M PLUS Rounded 1c'),
  ...group('monospace' as const, 'Special Elite'),
])

const OWN_PREVIEWS = new Map<string, string>([
  ...group(
    'AG',
    'Bebas Neue, Anton, Archivo Black, Bungee, Orbitron, Russo One, Bowlby One SC, Rubik Mono One, Black Ops One, Alfa Slab One, Passion One, Dela Gothic One, Rampart One',
  ),
  ['Libre Barcode 39', '123'],
  ['Libre Barcode 39 Text', 'ABC'],
  ['Libre Barcode 128', '456'],
])

/** All fonts on offer, in the order of the pickers. */
export const FONT_LIBRARY: readonly FontLibraryEntry[] = Object.entries(FONTS).map(([name, row]) => {
  const [category, tags, uses, weights = '400'] = row.split(' | ') as [
    FontCategoryId,
    string,
    string,
    string?,
  ]
  return {
    name,
    category,
    preview: OWN_PREVIEWS.get(name) ?? 'Ag',
    weights: [...(BUNDLED_FONT_WEIGHTS[name]?.normal ?? weights.split(' ').map(Number))],
    fallback: OWN_FALLBACKS.get(name) ?? FALLBACKS[category] ?? 'sans-serif',
    tags: tags.split(' '),
    recommendedFor: uses.split(' ') as FontUse[],
  }
})

const byName = new Map(FONT_LIBRARY.map((entry) => [entry.name, entry]))
export const libraryEntry = (name: string): FontLibraryEntry | undefined => byName.get(name)

export function searchFonts(query: string): FontLibraryEntry[] {
  const wanted = query.toLowerCase()
  return FONT_LIBRARY.filter(
    ({ name, tags }) => name.toLowerCase().includes(wanted) || tags.some((tag) => tag.includes(wanted)),
  )
}
