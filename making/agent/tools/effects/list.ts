/*
 * Searches the effect catalogue and describes the matches in the form the other effect tools take
 * them. Matches are gathered by words, narrowed by category, cut to one page and then described
 * with describeEffectParam, leaving out hidden parameter types.
 */
import { EFFECT_CATEGORIES, HIDDEN_PARAM_TYPES, searchEffects } from '@/common/effects'
import type { AgentTool } from '../../types'
import { describeEffectParam } from './params'

const PAGE = 25
const EVENLY = 'a flat film has no depth: people in front change as much as the background'
const CATEGORIES = EFFECT_CATEGORIES.map(({ id }) => id)

export const listEffects: AgentTool = {
  name: 'list_effects',
  description:
    'List the effects that apply_effect can put on a clip, with their parameters and ranges. Give words to look for (English or German) or a category; at most 25 come at once.',
  input: { query: { type: 'string' }, category: { type: 'string', enum: CATEGORIES } },
  run(_, { query, category }) {
    const words: string[] = query?.split(/\s+/).filter(Boolean) ?? []
    // What has all of them comes first.
    const meant = new Set([words.join(' '), ...words].flatMap((word) => searchEffects(word)))
    const found = [...meant].filter((effect) => !category || effect.category === category)
    const effects = found.slice(0, PAGE).map((effect) => ({
      id: effect.id,
      name: effect.displayName,
      category: effect.category,
      ...(effect.readsDepth && { note: EVENLY }),
      params: effect.parameters.filter(({ type }) => !HIDDEN_PARAM_TYPES.has(type)).map(describeEffectParam),
    }))
    // The total counts all matches before the cut: 30 found give 25 effects, total 30 and the
    // note. The categories come along when nothing matched or nothing was asked for, to give the
    // next call a way in.
    return {
      total: found.length,
      ...(found.length > PAGE && {
        truncated: true,
        note: `showing ${PAGE} of ${found.length} — narrow with query or category`,
      }),
      effects,
      ...((found.length === 0 || (words.length === 0 && !category)) && { categories: CATEGORIES }),
    }
  },
}
