/*
 * Shows the effects section of the media panel: a switch between overlays and filters, a hint for
 * the chosen one, and its browser below. The stored choice yields the whole tab entry, and its
 * Content is drawn directly. The filter browser narrows the catalogue by search first, then lets
 * the effect rows pick by category, and sends a click on to the current clip selection.
 */
import { useCallback, useMemo } from 'react'
import type { EffectDefinition } from '@/common/effects'
import { useEffectRows } from '@/ui/editor/effects'
import { useEditor } from '@/ui/editor/state'
import { SegmentedControl, useStoredChoice } from '@/ui/shell/kit'
import { Browser, useLookup } from '../library/Browser'
import { FilterEffectRow } from './FilterRow'
import { applyEffectToSelection, FILTER_CATEGORIES, offeredEffects } from './filters'
import { OverlayScreen } from './OverlayScreen'

/**
 * Keyed by category id; any other category falls back to the general notice that nothing was
 * found.
 */
const EMPTY_NOTICES: Record<string, string> = {
  favorites: 'Noch keine Favoriten — Stern an einem Effekt setzen',
  recent: 'Noch keine Effekte angewendet',
}

function FilterBrowser() {
  const editor = useEditor()
  const rows = useEffectRows()
  const { search, category, frame } = useLookup('Filter', 'all')
  // The search runs again only when its text changes, not when a row is opened or starred.
  const found = useMemo(() => offeredEffects(search), [search])
  const shown = rows.shown(category, found)
  // Kept stable between renders because FilterEffectRow is memoised; a new function each time
  // would redraw every row.
  const apply = useCallback(
    (effect: EffectDefinition, params?: Record<string, unknown>) =>
      applyEffectToSelection(editor, effect, params),
    [editor],
  )
  return (
    <Browser
      {...frame}
      placeholder="Effekte durchsuchen..."
      categories={FILTER_CATEGORIES}
      empty={
        shown.length === 0 && {
          icon: 'auto_fix_high',
          message: EMPTY_NOTICES[category] ?? 'Keine Effekte gefunden',
        }
      }
    >
      <ul aria-label="Effekte">
        {shown.map((effect) => (
          <FilterEffectRow key={effect.id} effect={effect} onApply={apply} {...rows.row(effect.id)} />
        ))}
      </ul>
    </Browser>
  )
}

/**
 * One list serves both the switch, which takes it as its options, and the section, which takes
 * hint and Content from the chosen entry. A further tab needs only an entry here.
 */
const EFFECTS_TABS = [
  {
    value: 'overlays',
    label: 'Overlays',
    Content: OverlayScreen,
    hint: 'Animierte Ebenen über deinem Video – landen als eigene Spur.',
  },
  {
    value: 'filter',
    label: 'Filter',
    Content: FilterBrowser,
    hint: 'Filter für den ausgewählten Clip – einstellbar unter Eigenschaften › Video › Effekte.',
  },
]
/**
 * The choice is stored under this key, so renaming it drops what people had chosen.
 */
const TAB_KEY = 'zq.media.effectsTab'

export function EffectsTab() {
  const [{ value, hint, Content }, choose] = useStoredChoice(TAB_KEY, EFFECTS_TABS)
  return (
    <section aria-label="Effekte" className="flex h-full min-h-0 flex-col">
      <div className="flex shrink-0 flex-col gap-1.5 p-2">
        <SegmentedControl ariaLabel="Effektart" value={value} options={EFFECTS_TABS} onChange={choose} />
        <p className="text-[11px] text-muted">{hint}</p>
      </div>
      <Content />
    </section>
  )
}
