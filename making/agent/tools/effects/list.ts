import { EFFECT_CATALOG, EFFECT_CATEGORIES } from '@/common/effects'
import type { AgentTool } from '../../types'
import { isText } from '../input'
import { describeEffectParam } from './params'

const PAGE = 25
const CATEGORIES = EFFECT_CATEGORIES.map(({ id }) => id)
const UNSEEN = new Set(['hidden', 'button'])

export const listEffects: AgentTool = {
  name: 'list_effects',
  description:
    'List the effects that apply_effect can put on a clip, with their parameters and ranges. Give words to look for (English or German) or a category; at most 25 come at once.',
  input: { query: { type: 'string' }, category: { type: 'string', enum: CATEGORIES } },
  run(_, { query, category }) {
    const words = isText(query) ? query.toLowerCase().split(/\s+/).filter(Boolean) : []
    const found = EFFECT_CATALOG.filter((effect) => {
      if (category && effect.category !== category) return false
      const text = [effect.id, effect.displayName, effect.description, ...effect.tags].join(' ').toLowerCase()
      return words.length === 0 || words.some((word) => text.includes(word))
    })
    const effects = found.slice(0, PAGE).map((effect) => ({
      id: effect.id,
      name: effect.displayName,
      category: effect.category,
      params: effect.parameters.filter(({ type }) => !UNSEEN.has(type)).map(describeEffectParam),
    }))
    return {
      total: found.length,
      ...(found.length > PAGE && {
        truncated: true,
        note: `showing ${PAGE} of ${found.length} — narrow with query or category`,
      }),
      effects,
      ...(words.length === 0 && !category && { categories: CATEGORIES }),
    }
  },
}
