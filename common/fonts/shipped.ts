import table from './shipped-fonts.json'

interface ShippedWeights {
  normal: readonly number[]
  italic: readonly number[]
}

/** The families whose files come with the application, and their weights. */
export const BUNDLED_FONT_WEIGHTS: Readonly<Record<string, ShippedWeights | undefined>> = table

export function bundledWeightsOf(family: string, italic: boolean): readonly number[] {
  const shipped = Object.hasOwn(BUNDLED_FONT_WEIGHTS, family) ? BUNDLED_FONT_WEIGHTS[family] : undefined
  return shipped?.[italic ? 'italic' : 'normal'] ?? []
}

/** At equal distance the heavier one. */
export const nearestFontWeight = (weights: readonly number[], wanted: number): number =>
  weights.length === 0
    ? wanted
    : weights.reduce((best, weight) => (Math.abs(weight - wanted) <= Math.abs(best - wanted) ? weight : best))
