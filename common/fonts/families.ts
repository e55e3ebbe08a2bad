import { libraryEntry } from './library'
import { bundledWeightsOf, nearestFontWeight } from './shipped'

/** The first name of a font-family stack, without quote marks. */
export function primaryFontFamily(family?: string | null): string {
  const [first = ''] = (family ?? '').split(',')
  return first.trim().replace(/^["']/, '').replace(/["']$/, '')
}

export type FontWeight = number | string | null | undefined

/** The weights a family really has; none when any may be asked for. */
function availableFontWeights(family: string): readonly number[] {
  const name = primaryFontFamily(family)
  const shipped = bundledWeightsOf(name, false)
  if (shipped.length > 0) return shipped
  const listed = libraryEntry(name)?.weights
  return listed?.length === 1 ? listed : []
}

export const snapFontWeight = (family: string, weight: FontWeight): number =>
  nearestFontWeight(availableFontWeights(family), Number(weight) || 400)

/** Characters that a family of their own draws. */
const SCRIPT_FAMILIES: readonly { range: RegExp; family: string }[] = [
  { range: /[\u0900-\u097f]/, family: 'Hind' },
  { range: /[\u0980-\u09ff]/, family: 'Hind Siliguri' },
  { range: /[\u0a00-\u0a7f]/, family: 'Mukta Mahee' },
  { range: /[\u0a80-\u0aff]/, family: 'Hind Vadodara' },
  { range: /[\u0b80-\u0bff]/, family: 'Hind Madurai' },
  { range: /[\u0c00-\u0c7f]/, family: 'Hind Guntur' },
  { range: /[\u0600-\u06ff]/, family: 'Cairo' },
  { range: /[\u0590-\u05ff]/, family: 'Heebo' },
  { range: /[\u0e00-\u0e7f]/, family: 'Prompt' },
  { range: /[\u0400-\u04ff]/, family: 'Rubik' },
  { range: /[\uac00-\ud7af]/, family: 'Noto Sans KR' },
  { range: /[\u3040-\u30ff]/, family: 'Noto Sans JP' },
  { range: /[\u4e00-\u9fff]/, family: 'Noto Sans SC' },
]

export function scriptFamiliesFor(text?: string | null): string[] {
  if (!text) return []
  return SCRIPT_FAMILIES.filter(({ range }) => range.test(text)).map(({ family }) => family)
}

const BEYOND_LATIN = /[\u0100-\u{10ffff}]/gu

/** Letters that come in files of their own, each once. */
export const lettersBeyondLatin = (text: string): string => [...new Set(text.match(BEYOND_LATIN))].join('')

const quoted = (name: string) => `"${name}"`
const PLAIN_NAME = /^[a-z][\w-]*$/i

/** The stack to draw a text with: its family, families for its scripts, and a generic one. */
export function fontFamilyStack(family?: string | null, text = ''): string {
  const scripts = scriptFamiliesFor(text).map(quoted)
  if (!family) return ['Inter', ...scripts, 'sans-serif'].join(', ')
  if (family.includes(',')) return [family, ...scripts].join(', ')
  const name = primaryFontFamily(family)
  const ships = bundledWeightsOf(name, false).length > 0
  const generic = libraryEntry(name)?.fallback ?? (ships ? 'sans-serif' : null)
  return [PLAIN_NAME.test(name) ? name : quoted(name), ...scripts, ...(generic ? [generic] : [])].join(', ')
}
