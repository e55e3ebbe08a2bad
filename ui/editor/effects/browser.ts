/*
 * Sorts effects into the tabs of a browser and supplies the state of its rows. Favourites and
 * recent effects come from the editor's state and are shared by its browsers, while the open row
 * belongs to each use of the hook. Callers pass the effects that they found to `shown`, then ask
 * `row` for each one's state.
 */
import { useCallback, useState } from 'react'
import { EFFECT_CATEGORIES } from '@/common/effects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'

type Listed = Record<'id' | 'category', string>

export const EFFECT_CATEGORY_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  EFFECT_CATEGORIES.map(({ id, label }) => [id, label]),
)

/** What a browser of these effects offers. */
export const categoriesOfEffects = (effects: readonly Listed[]): readonly { id: string; label: string }[] => [
  { id: 'all', label: 'Alle' },
  { id: 'favorites', label: 'Favoriten' },
  { id: 'recent', label: 'Zuletzt' },
  ...EFFECT_CATEGORIES.filter(({ id }) => effects.some(({ category }) => category === id)),
]

/** A browser's rows: what people have starred and used, and which of them is open. */
export function useEffectRows() {
  const editor = useEditor()
  const favorites = useEditorSelector((state) => state.effectFavorites)
  const recent = useEditorSelector((state) => state.effectRecent)
  const [expanded, setExpanded] = useState<string | null>(null)
  const toggleFavorite = useCallback(
    (effectId: string) => editor.dispatch({ type: 'TOGGLE_EFFECT_FAVORITE', payload: { effectId } }),
    [editor],
  )
  // One function serves all rows, as it takes the id. It works from the previous state, so it
  // needs no dependencies; opening a row closes the other.
  const toggleExpand = useCallback((id: string) => setExpanded((open) => (open === id ? null : id)), [])
  const shown = <Effect extends Listed>(category: string, found: readonly Effect[]): readonly Effect[] => {
    if (category === 'all') return found
    if (category === 'favorites') return found.filter(({ id }) => favorites.includes(id))
    // Keeps the order of `recent`, not of `found`, and skips ids that weren't found: recent c, x,
    // a over found a, b, c gives c, a.
    if (category === 'recent') return recent.flatMap((id) => found.find((effect) => effect.id === id) ?? [])
    return found.filter((effect) => effect.category === category)
  }
  const row = (id: string) => ({
    favorite: favorites.includes(id),
    expanded: expanded === id,
    onToggleFavorite: toggleFavorite,
    onToggleExpand: toggleExpand,
  })
  return { shown, row }
}
