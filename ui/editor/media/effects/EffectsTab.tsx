import { useCallback, useMemo, useState } from 'react'
import type { EffectDefinition } from '@/common/effects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { CategoryTabs, EmptyState, SearchField } from '@/ui/shell/kit'
import { FilterEffectRow } from './FilterRow'
import { applyEffectToSelection, FILTER_CATEGORIES, shownEffects } from './filters'

const EMPTY_NOTICES: Record<string, string> = {
  favorites: 'Noch keine Favoriten — Stern an einem Effekt setzen',
  recent: 'Noch keine Effekte angewendet',
}

export function FilterBrowser() {
  const editor = useEditor()
  const effectFavorites = useEditorSelector((state) => state.effectFavorites)
  const effectRecent = useEditorSelector((state) => state.effectRecent)
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('all')
  const [expandedId, setExpandedId] = useState<string | null>(null)
  const shown = useMemo(
    () => shownEffects(category, search, { effectFavorites, effectRecent }),
    [category, search, effectFavorites, effectRecent],
  )
  const apply = useCallback(
    (effect: EffectDefinition, params?: Record<string, unknown>) =>
      applyEffectToSelection(editor, effect, params),
    [editor],
  )
  const toggleFavorite = useCallback(
    (effectId: string) => editor.dispatch({ type: 'TOGGLE_EFFECT_FAVORITE', payload: { effectId } }),
    [editor],
  )
  const toggleExpand = useCallback(
    (id: string) => setExpandedId((current) => (current === id ? null : id)),
    [],
  )
  return (
    <>
      <div className="flex shrink-0 flex-col gap-2 border-line border-b px-2 pb-2">
        <SearchField
          value={search}
          onChange={setSearch}
          placeholder="Effekte durchsuchen..."
          wrapper={false}
        />
        <CategoryTabs categories={FILTER_CATEGORIES} activeId={category} onSelect={setCategory} />
      </div>
      {shown.length === 0 ? (
        <EmptyState icon="auto_fix_high" message={EMPTY_NOTICES[category] ?? 'Keine Effekte gefunden'} />
      ) : (
        <ul aria-label="Effekte" className="min-h-0 flex-1 overflow-y-auto p-1">
          {shown.map((effect) => (
            <FilterEffectRow
              key={effect.id}
              effect={effect}
              favorite={effectFavorites.includes(effect.id)}
              expanded={expandedId === effect.id}
              onApply={apply}
              onToggleFavorite={toggleFavorite}
              onToggleExpand={toggleExpand}
            />
          ))}
        </ul>
      )}
    </>
  )
}

export function EffectsTab() {
  return (
    <section aria-label="Effekte für Clips" className="flex h-full min-h-0 flex-col">
      <p className="shrink-0 p-2 text-[11px] text-muted">
        Filter für den ausgewählten Clip – einstellbar unter Eigenschaften › Video › Effekte.
      </p>
      <FilterBrowser />
    </section>
  )
}
