import { searchable } from '@/common/basics'
import { type GraphicEffectSpec, supportedGraphicEffects } from '@/common/graphics'
import { categoriesOfEffects } from '@/ui/editor/effects'

export const BROWSER_CATEGORIES = categoriesOfEffects(supportedGraphicEffects())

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

export const foundEffects = (search: string) =>
  supportedGraphicEffects().filter((effect) => matches(effect, search.trim()))
