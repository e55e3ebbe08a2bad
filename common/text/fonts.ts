/*
 * Lists the fonts on offer with their weights and settles which weight a text is drawn in. The
 * catalogue is indexed by name once on loading, and lookups take only the first name of a family
 * list, so a stored 'Lato, sans-serif' finds its entry. Weights arrive as words, numbers or
 * nothing, are brought to full hundreds and are then matched to the font.
 */
import { snapFontWeight } from '@/common/fonts'
import type { ClipProps } from '@/common/project'

interface TextFont {
  id: string
  name: string
  /** The name and what stands in for it. */
  family: string
  weights: readonly number[]
}

/**
 * Weights are written in hundreds, so 4 stands for 400.
 */
type Row = [id: string, name: string, generic: string, ...hundreds: number[]]

/**
 * The row for 'lato' with 3, 4, 7, 9 becomes the family 'Lato, sans-serif' with the weights 300,
 * 400, 700 and 900.
 */
const fonts = (...rows: Row[]): TextFont[] =>
  rows.map(([id, name, generic, ...hundreds]) => ({
    id,
    name,
    family: `${name}, ${generic}`,
    weights: hundreds.map((hundred) => hundred * 100),
  }))

/** The short choice of fonts for texts in a film, by kind. */
export const FONT_CATALOG = {
  sansSerif: fonts(
    ['inter', 'Inter', 'sans-serif', 1, 2, 3, 4, 5, 6, 7, 8, 9],
    ['roboto', 'Roboto', 'sans-serif', 3, 4, 5, 7, 9],
    ['montserrat', 'Montserrat', 'sans-serif', 4, 5, 6, 7, 8, 9],
    ['poppins', 'Poppins', 'sans-serif', 4, 5, 6, 7, 8],
    ['oswald', 'Oswald', 'sans-serif', 4, 5, 6, 7],
    ['open-sans', 'Open Sans', 'sans-serif', 4, 6, 7, 8],
    ['lato', 'Lato', 'sans-serif', 3, 4, 7, 9],
    ['nunito', 'Nunito', 'sans-serif', 4, 6, 7, 8, 9],
  ),
  serif: fonts(
    ['playfair', 'Playfair Display', 'serif', 4, 5, 6, 7, 8, 9],
    ['merriweather', 'Merriweather', 'serif', 4, 7, 9],
    ['georgia', 'Georgia', 'serif', 4, 7],
    ['times', 'Times New Roman', 'serif', 4, 7],
    ['cormorant', 'Cormorant Garamond', 'serif', 4, 5, 6, 7],
    ['libre-baskerville', 'Libre Baskerville', 'serif', 4, 7],
  ),
  display: fonts(
    ['bebas', 'Bebas Neue', 'sans-serif', 4],
    ['anton', 'Anton', 'sans-serif', 4],
    ['righteous', 'Righteous', 'cursive', 4],
    ['bungee', 'Bungee', 'cursive', 4],
    ['black-ops', 'Black Ops One', 'cursive', 4],
    ['permanent-marker', 'Permanent Marker', 'cursive', 4],
    ['bangers', 'Bangers', 'cursive', 4],
    ['russo-one', 'Russo One', 'sans-serif', 4],
  ),
  handwritten: fonts(
    ['dancing', 'Dancing Script', 'cursive', 4, 5, 6, 7],
    ['pacifico', 'Pacifico', 'cursive', 4],
    ['satisfy', 'Satisfy', 'cursive', 4],
    ['caveat', 'Caveat', 'cursive', 4, 5, 6, 7],
    ['indie-flower', 'Indie Flower', 'cursive', 4],
    ['great-vibes', 'Great Vibes', 'cursive', 4],
    ['kalam', 'Kalam', 'cursive', 4, 7],
  ),
  monospace: fonts(
    ['roboto-mono', 'Roboto Mono', 'monospace', 4, 5, 7],
    ['fira-code', 'Fira Code', 'monospace', 4, 5, 7],
    ['source-code', 'Source Code Pro', 'monospace', 4, 6, 7],
    ['jetbrains', 'JetBrains Mono', 'monospace', 4, 5, 7],
    ['courier', 'Courier New', 'monospace', 4, 7],
  ),
} as const

const MIN_FONT_WEIGHT = 100
const MAX_FONT_WEIGHT = 900
/**
 * Assumed for each font outside the catalogue: regular and bold.
 */
const UNKNOWN_FONT_WEIGHTS = [400, 700] as const

/**
 * Names are the keys, so two entries with the same name would leave only the later one's weights.
 */
const weightsByName = new Map(
  Object.values(FONT_CATALOG)
    .flat()
    .map((font) => [font.name, font.weights]),
)

/** A font of the choice as it is spelled there; undefined for any other. */
export const knownFontName = (family: string): string | undefined =>
  [...weightsByName.keys()].find((name) => name.toLowerCase() === family.split(',')[0]!.trim().toLowerCase())

/**
 * Unlike knownFontName this heeds capitals: 'lato' gets the weights for unknown fonts. A missing
 * family does too.
 */
export const fontWeightsFor = (family?: string | null): readonly number[] =>
  weightsByName.get((family ?? '').split(',')[0]!.trim()) ?? UNKNOWN_FONT_WEIGHTS

/**
 * 'bolder' and 'lighter' are relative to the surrounding text in CSS; here they get fixed values,
 * as there is no parent to compare with.
 */
const NAMED_WEIGHTS: Record<string, number> = { bold: 700, bolder: 700, normal: 400, lighter: 400 }

/**
 * Rounds to hundreds and then keeps within 100 to 900: '650' gives 700, 1000 gives 900, and 40
 * rounds to 0 and is raised to 100. `fallback` may be of another type, so a caller can tell an
 * unusable value from a real weight.
 */
export function normalizeFontWeight<Fallback = number>(
  value: unknown,
  fallback: Fallback = 700 as Fallback,
): number | Fallback {
  // `hasOwn` keeps inherited names such as 'constructor' from being taken for a weight.
  const named =
    typeof value === 'string' && Object.hasOwn(NAMED_WEIGHTS, value) ? NAMED_WEIGHTS[value] : undefined
  if (named) return named
  const weight = Number(value)
  // null and '' turn into 0 and undefined into NaN, so all of them end in the fallback.
  if (!Number.isFinite(weight) || weight <= 0) return fallback
  return Math.min(MAX_FONT_WEIGHT, Math.max(MIN_FONT_WEIGHT, Math.round(weight / 100) * 100))
}

/** The weight that a text is drawn in: letters of another one than its font has would be thickened. */
export const drawnWeight = ({ fontFamily, fontWeight }: ClipProps): number =>
  snapFontWeight(fontFamily || 'Inter', normalizeFontWeight(fontWeight))
