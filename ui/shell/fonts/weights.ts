import { type FontWeight, libraryEntry, primaryFontFamily, snapFontWeight } from '@/common/fonts'
import { fontWeightsFor } from '@/common/text'

export const ascending = (weights: Iterable<number>): number[] =>
  [...new Set(weights)].sort((one, other) => one - other)

const NAMES: Readonly<Record<number, string>> = {
  100: 'Dünn',
  200: 'Extraleicht',
  300: 'Leicht',
  400: 'Normal',
  500: 'Mittel',
  600: 'Halbfett',
  700: 'Fett',
  800: 'Extrafett',
  900: 'Schwarz',
}

/** As they are offered. */
export const namedWeights = (weights: Iterable<number>) =>
  ascending(weights).map((value) => ({
    value,
    label: NAMES[value] ? `${NAMES[value]} (${value})` : String(value),
  }))

/** What people can choose from for a font. */
export const weightsOfFont = (font: string): number[] =>
  snapFontWeights(font, [...fontWeightsFor(font), ...(libraryEntry(primaryFontFamily(font))?.weights ?? [])])

export const snapFontWeights = (family: string, weights: readonly FontWeight[] = [400]): number[] =>
  ascending(weights.map((weight) => snapFontWeight(family, weight)))
