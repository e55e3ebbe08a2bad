import { counted } from '@/common/basics'
import { takesEffects, takesLayerStyles } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { EmptyState } from '@/ui/shell/kit'
import { useGraphicEditor } from '../../editing'
import { useSeekTicks } from '../../properties'
import { InspectorFrame } from '../shared/InspectorFrame'
import { useSelectedLayers } from '../shared/selection'
import { sharedEffectCards } from './cards'
import { EffectCards } from './EffectCards'
import { StyleSections } from './StyleSections'

/** The effects and styles that all selected layers share, changed together. */
export function EffectControlsPanel() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  const selected = useSelectedLayers(comp)
  const seekTicks = useSeekTicks(comp)
  if (!comp || !compId || selected.length === 0)
    return <EmptyState icon="tune" message="Keine Ebene ausgewählt" />
  const able = selected.filter(takesEffects)
  if (able.length === 0) return <EmptyState icon="block" message="Null-Objekte haben keine Effekte" />
  const free = able.filter(({ switches }) => !switches.locked)
  const targets = free.length > 0 ? free : able.slice(0, 1)
  const locked = free.length === 0
  const cards = sharedEffectCards(targets)
  const isOne = selected.length === 1
  const lockedCount = able.length - free.length
  return (
    <InspectorFrame
      icon="tune"
      title={isOne ? selected[0]!.name : 'Gemeinsame Effekte'}
      subtitle={
        isOne
          ? 'Effekteinstellungen'
          : `${counted(able.length, 'Ebene', 'Ebenen')}${lockedCount ? `, ${lockedCount} gesperrt` : ''}`
      }
      isLayerLocked={isOne && free.length === 0}
      form={{ ...graphic, compId, fps: comp.fps, seekTicks, locked }}
    >
      <CollapsibleSection title="Effekte" icon="auto_awesome" badge={cards.length || undefined}>
        {cards.length > 0 ? (
          <EffectCards cards={cards} layers={targets} canReorder={targets.length === 1 && !locked} />
        ) : (
          <p className="text-muted text-xs">
            {targets.length > 1 ? 'Die Ebenen haben keine gemeinsamen Effekte.' : 'Keine Effekte angewendet.'}
          </p>
        )}
      </CollapsibleSection>
      {targets.every(({ kind }) => takesLayerStyles(kind)) && <StyleSections layers={targets} />}
    </InspectorFrame>
  )
}
