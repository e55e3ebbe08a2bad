import { searchable } from '@/common/basics'
import { EFFECT_CATEGORIES } from '@/common/effects'
import { type GraphicEffectSpec, supportedGraphicEffects } from '@/common/graphics'
import type { EditorState } from '@/common/project'

export const BROWSER_CATEGORIES: readonly { id: string; label: string }[] = [
  { id: 'all', label: 'Alle' },
  { id: 'favorites', label: 'Favoriten' },
  { id: 'recent', label: 'Zuletzt' },
  ...EFFECT_CATEGORIES.filter(({ id }) => supportedGraphicEffects().some(({ category }) => category === id)),
]

export const effectCategoryLabel = (id: string): string =>
  EFFECT_CATEGORIES.find((category) => category.id === id)?.label ?? id

/** These mix effects of several kinds, so each says where it comes from. */
export const isMixedCategory = (category: string) => ['all', 'favorites', 'recent'].includes(category)

const EMPTY: Readonly<Record<string, string>> = {
  favorites: 'Noch keine Favoriten. Der Stern an einem Effekt merkt ihn vor.',
  recent: 'Noch keine Effekte angewendet.',
}

export const emptyMessage = (category: string, search: string) =>
  (!search.trim() && EMPTY[category]) || 'Keine passenden Effekte.'

/** Every word must be in the name, the description or the tags. */
function matches({ label, description, tags }: GraphicEffectSpec, search: string): boolean {
  const text = searchable([label, description, ...tags].join(' '))
  const words = searchable(search).split(/\s+/)
  return words.every((word) => text.includes(word))
}

export function browsedEffects(
  category: string,
  search: string,
  { effectFavorites = [], effectRecent = [] }: Partial<Pick<EditorState, 'effectFavorites' | 'effectRecent'>>,
): GraphicEffectSpec[] {
  const found = supportedGraphicEffects().filter((effect) => matches(effect, search.trim()))
  switch (category) {
    case 'all':
      return found
    case 'favorites':
      return found.filter(({ id }) => effectFavorites.includes(id))
    case 'recent':
      return effectRecent.flatMap((id) => found.find((effect) => effect.id === id) ?? [])
    default:
      return found.filter((effect) => effect.category === category)
  }
}
