/*
 * Lists the effects and the user's own presets under one search field, and applies them to the
 * selected layers. Effects and presets both end in attempt, which asks whether the command may run
 * and puts any refusal in the status line at the bottom. Presets live in storage with a copy in
 * the state here; changes to them go through store, which reads storage again first. Locked layers
 * are left out before anything is applied.
 */
import { useCallback, useMemo, useRef, useState } from 'react'
import { counted, searchable } from '@/common/basics'
import { layerToPreset, REFUSALS, takesEffects, type UserGraphicPreset } from '@/common/graphics'
import { snapTicksToFrame } from '@/common/time'
import { EFFECT_CATEGORY_LABELS, useEffectRows } from '@/ui/editor/effects'
import { askDelete, askName, CollapsibleSection } from '@/ui/editor/kit'
import { loadUserPresets, saveUserPresets, takesPreset } from '@/ui/graphics/presets'
import { CategoryTabs, cx, EmptyState, SearchField, SmallIconButton } from '@/ui/shell/kit'
import { useGraphicEditor } from '../editing'
import { useSelectedLayers } from '../inspector'
import { addEffectParams } from '../timeline'
import { graphicViewStore } from '../view'
import { EffectBrowserRow } from './EffectBrowserRow'
import { BROWSER_CATEGORIES, emptyMessage, foundEffects, isMixedCategory } from './effects'
import { UserPresetRow } from './UserPresetRow'

/** Effects for layers, and what the user has kept of others. */
export function EffectsPresetsPanel() {
  const { comp, compId, run, can } = useGraphicEditor()
  const rows = useEffectRows()
  const [search, setSearch] = useState('')
  // Also the key of the scrolling area, so another tab mounts it anew and starts at its top.
  const [category, setCategory] = useState('all')
  // Passed as a function, so storage is read once on mounting and not on each render.
  const [presets, setPresets] = useState(loadUserPresets)

  const selected = useSelectedLayers(comp)
  // Holds for these layers alone.
  const [said, setSaid] = useState<{ text: string | null; of: typeof selected }>()
  // Compared by reference: as soon as the selection is another array, the message no longer shows,
  // without an effect to clear it.
  const status = said?.of === selected ? said.text : null
  const setStatus = (text: string | null) => setSaid({ text, of: selected })
  const free = selected.filter(({ switches }) => !switches.locked)
  const able = free.filter(takesEffects)
  // False when at least one layer is free, otherwise the text that says why not. The rows turn it
  // into a verdict with refusal || true.
  const refusal = free.length === 0 && (selected.length ? REFUSALS.locked : 'Zuerst eine Ebene auswählen')
  // Taken from all selected layers, not from the free ones: saving a preset only reads, so a
  // locked layer will do.
  const source = selected.length === 1 && takesEffects(selected[0]!) ? selected[0]! : null
  const idsOf = (layers: typeof selected) => layers.map(({ id }) => id)

  /** Runs a command, or says why it can't be. */
  const attempt = (id: string, params: object) => {
    const verdict = can(id, params)
    // A refusal is a string and therefore truthy, so the verdict has to be compared with true.
    setStatus(verdict === true ? null : verdict)
    if (verdict === true) run(id, params)
  }
  const applyEffect = (effectId: string, presetId?: string) => {
    // Only layers that are free and take effects are passed on. If no parameters come back, the
    // reason is the general refusal or, with free layers selected, that none of them takes
    // effects.
    const params = addEffectParams(compId, idsOf(able), { effectId, presetId })
    if (params) attempt('effect.add', params)
    else setStatus(refusal || 'Die Auswahl nimmt keine Effekte an')
  }
  const applyPreset = (preset: UserGraphicPreset) => {
    if (!comp || refusal) return setStatus(refusal || null)
    // One fitting layer is enough to go on; the command then gets the ids of all free layers,
    // fitting or not.
    if (!free.some((layer) => takesPreset(layer, preset)))
      return setStatus('Die Auswahl nimmt diese Vorgabe nicht an')
    // Read from the store at the moment of the click rather than subscribed to, so a moving
    // playhead doesn't render the panel again. The time is put on the frame grid of the
    // composition.
    const at = snapTicksToFrame(graphicViewStore.get().time, comp.fps)
    attempt('preset.apply', { compId, layerIds: idsOf(free), preset, at })
  }
  /** Other windows may have changed them since this one read them. */
  const store = (change: (presets: UserGraphicPreset[]) => UserGraphicPreset[]) => {
    const next = change(loadUserPresets())
    // The list shows the change even if saving fails; the status then says that it was not stored.
    setPresets(next)
    setStatus(saveUserPresets(next) ? null : 'Vorgaben konnten nicht gespeichert werden')
  }
  const keep = async (layer: NonNullable<typeof source>) => {
    // The first conversion only finds out whether there is anything to keep, before the user is
    // asked for a name. The one that is stored is made again with that name.
    const { effects, styles, textAnimators } = layerToPreset(layer)
    if (effects.length + styles.length + (textAnimators?.length ?? 0) === 0)
      return setStatus('Die Ebene hat keine Effekte, Stile oder Textanimatoren')
    const question = { title: 'Vorgabe sichern', label: 'Name der Vorgabe', confirmLabel: 'Sichern' }
    const name = await askName({ ...question, value: layer.name }, presets)
    // No name means the user backed out, so nothing is stored and the search stays.
    if (!name) return
    // The new preset might not match the current search and would then be missing from the list
    // right after saving.
    setSearch('')
    store((kept) => [...kept, layerToPreset(layer, { name })])
  }
  const remove = async ({ id, name }: UserGraphicPreset) => {
    // Goes by the id, since the list is read anew and places in it may have shifted while the
    // question was open.
    if (await askDelete(`Vorgabe „${name}“`)) store((kept) => kept.filter((preset) => preset.id !== id))
  }

  // Hundreds of rows stay as they are while something else changes.
  const latest = useRef(applyEffect)
  // Set on each render, so that the callback below, which never changes, still works with the
  // current selection. Passing applyEffect itself would give each memoized row a new prop every
  // time.
  latest.current = applyEffect
  const apply = useCallback((effectId: string, presetId?: string) => latest.current(effectId, presetId), [])

  // Depends on the search alone; the tab and the user's favorites are applied to the result
  // afterwards.
  const all = useMemo(() => foundEffects(search), [search])
  const effects = rows.shown(category, all)
  // Presets are searched by name only, and the query must occur in it as one piece. Matches also
  // hold the section open while there is a search.
  const found = presets.filter(({ name }) => searchable(name).includes(searchable(search.trim())))

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex shrink-0 flex-col gap-2 border-line border-b p-2">
        <SearchField
          value={search}
          onChange={setSearch}
          placeholder="Effekte und Vorgaben suchen…"
          wrapper={false}
        />
        <CategoryTabs categories={BROWSER_CATEGORIES} activeId={category} onSelect={setCategory} />
      </div>
      <div key={category} className="min-h-0 flex-1 overflow-y-auto p-1">
        {category === 'all' && (
          <CollapsibleSection
            title="Animationsvorgaben"
            icon="animation"
            badge={presets.length || undefined}
            className="px-1"
            {...(search && found.length > 0 && { open: true })}
            actions={
              <SmallIconButton
                icon="bookmark_add"
                iconSize={16}
                title={
                  source ? 'Effekte und Stile der Ebene als Vorgabe sichern' : 'Genau eine Ebene auswählen'
                }
                aria-label="Vorgabe sichern"
                disabled={!source}
                onClick={() => keep(source!)}
              />
            }
          >
            {found.length > 0 ? (
              <ul aria-label="Animationsvorgaben">
                {found.map((preset) => (
                  <UserPresetRow
                    key={preset.id}
                    preset={preset}
                    canApply={refusal || true}
                    onApply={() => applyPreset(preset)}
                    onDelete={() => remove(preset)}
                  />
                ))}
              </ul>
            ) : (
              <p className="px-1 text-muted text-xs">
                {search.trim() ? 'Keine passende Vorgabe.' : 'Noch keine Vorgaben gesichert.'}
              </p>
            )}
          </CollapsibleSection>
        )}
        {effects.length === 0 ? (
          <EmptyState icon="auto_awesome" message={emptyMessage(category, search)} />
        ) : (
          <ul aria-label="Effekte">
            {effects.map((spec) => (
              <EffectBrowserRow
                key={spec.id}
                spec={spec}
                category={isMixedCategory(category) ? EFFECT_CATEGORY_LABELS[spec.category] : undefined}
                onApply={apply}
                {...rows.row(spec.id)}
              />
            ))}
          </ul>
        )}
      </div>
      <p
        role="status"
        title={status ?? undefined}
        className={cx(
          'h-7 shrink-0 truncate border-line border-t px-2 text-[11px] leading-7',
          status ? 'text-error' : 'text-muted',
        )}
      >
        {status ??
          (able.length > 0
            ? `Doppelklick wendet auf ${counted(able.length, 'Ebene', 'Ebenen')} an`
            : 'Ebene auswählen oder Effekt auf eine Ebene ziehen')}
      </p>
    </div>
  )
}
