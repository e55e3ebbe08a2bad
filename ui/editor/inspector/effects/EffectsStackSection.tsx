/*
 * Lists the effects of the current clip as cards, below the bar for presets. The clip's instances
 * are sorted by their order value, and that sorted list is what the cards, the preset bar and
 * moving all work on, so an index means the same in each. Changes leave as actions that name the
 * clip and the instance, and the new list comes back through the clip.
 */
import { useEffect, useMemo, useRef } from 'react'
import type { EffectInstance } from '@/common/project'
import { FixedSection, OfOneNote } from '@/ui/editor/kit'
import { useDispatch } from '@/ui/editor/state'
import { EmptyState } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { EffectCard } from './EffectCard'
import { EffectPresetBar } from './PresetBar'

/** In the order of drawing. */
const inStackOrder = (effects: readonly EffectInstance[] | undefined): EffectInstance[] =>
  (effects ?? []).toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))

export function EffectsStackSection() {
  const dispatch = useDispatch()
  const { clip } = useClip()
  const effects = useMemo(() => inStackOrder(clip.effectInstances), [clip.effectInstances])
  const clipId = clip.id
  const move = (index: number, delta: number) => {
    const ids = effects.map(({ instanceId }) => instanceId)
    // Swaps two neighbours: with [a, b, c], index 1 and delta -1 the first call gives [a, a, c]
    // and the second [b, a, c]. Both read from ids, which stays as it was. The target must lie
    // inside the list, which the cards ensure by disabling the arrows at both ends.
    const instanceIds = ids.with(index, ids[index + delta]!).with(index + delta, ids[index]!)
    dispatch({ type: 'REORDER_EFFECTS', payload: { clipId, instanceIds } })
  }
  const cards = useRef<HTMLDivElement>(null)
  // Starts at the count on mounting, so effects that are already there cause no scrolling.
  const known = useRef(effects.length)
  useEffect(() => {
    if (effects.length > known.current) cards.current?.lastElementChild?.scrollIntoView({ block: 'nearest' })
    // Updated after removals too: going from 3 to 2 and back to 3 scrolls to the last card again.
    known.current = effects.length
  }, [effects.length])
  return (
    <FixedSection title="Effekte" icon="auto_fix_high" badge={effects.length || undefined}>
      <EffectPresetBar clip={clip} effects={effects} />
      <hr className="border-line" />
      {effects.length > 0 && (
        <OfOneNote>Reihenfolge, Bereich und Keyframes der Effekte gelten nur für diesen Clip.</OfOneNote>
      )}
      <div ref={cards} className="flex flex-col gap-2">
        {effects.map((effect, index) => {
          const { instanceId } = effect
          return (
            <EffectCard
              key={instanceId}
              effect={effect}
              index={index}
              count={effects.length}
              onToggle={() => dispatch({ type: 'TOGGLE_EFFECT', payload: { clipId, instanceId } })}
              onMove={(delta) => move(index, delta)}
              onRemove={() => dispatch({ type: 'REMOVE_EFFECT_INSTANCE', payload: { clipId, instanceId } })}
            />
          )
        })}
      </div>
      {effects.length === 0 ? (
        <EmptyState icon="auto_fix_high" message="Keine Effekte auf diesem Clip">
          <p className="mt-1 text-xs">
            Effekte hinzufügen: links unter „Effekte › Filter“ einen Effekt anklicken.
          </p>
        </EmptyState>
      ) : (
        <p className="text-[11px] text-muted">Weitere Effekte hinzufügen: links unter „Effekte › Filter“.</p>
      )}
    </FixedSection>
  )
}
