import { ascending, weightsOfFont } from '@/ui/shell/fonts'

const WEIGHT_NAMES: Readonly<Record<number, string>> = {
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

const weightLabel = (weight: number): string =>
  WEIGHT_NAMES[weight] ? `${WEIGHT_NAMES[weight]} (${weight})` : String(weight)

/** What several fonts have in common, else what any of them has. */
export function weightOptions(fonts: readonly string[]): { value: number; label: string }[] {
  const lists = fonts.map(weightsOfFont)
  const all = ascending(lists.flat())
  const common = all.filter((weight) => lists.every((weights) => weights.includes(weight)))
  return (common.length > 0 ? common : all).map((value) => ({ value, label: weightLabel(value) }))
}
