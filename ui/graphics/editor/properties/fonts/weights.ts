import { ascending, namedWeights, weightsOfFont } from '@/ui/shell/fonts'

/** What several fonts have in common, else what any of them has. */
export function weightOptions(fonts: readonly string[]): { value: number; label: string }[] {
  const lists = fonts.map(weightsOfFont)
  const all = ascending(lists.flat())
  const common = all.filter((weight) => lists.every((weights) => weights.includes(weight)))
  return namedWeights(common.length > 0 ? common : all)
}
