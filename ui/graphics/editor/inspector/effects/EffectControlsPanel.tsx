/*
 * Shows the effects and layer styles of the selected layers and edits them together. The panel
 * narrows the selection to the layers that take effects, then to the unlocked ones, and hands
 * these targets to the cards and the style section. The frame puts the command runner and the lock
 * into the form context, where the controls inside find them. The first target supplies what is
 * shown, while style commands name all targets.
 */
import { counted } from '@/common/basics'
import { type GraphicLayer, takesEffects, takesLayerStyles } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { EmptyState, MenuButton, Toggle } from '@/ui/shell/kit'
import { useGraphicEditor } from '../../editing'
import { useSeekTicks } from '../../properties'
import { useForm } from '../shared/FormContext'
import { InspectorFrame } from '../shared/InspectorFrame'
import { Lines } from '../shared/MultiLayerParamRow'
import { useSelectedLayers } from '../shared/selection'
import { layerStyleSections, sharedEffectCards } from './cards'
import { EffectCards } from './EffectCards'

/** What every layer can wear: shadow, glow, outline and the like. */
function StyleSections({ layers }: { layers: readonly GraphicLayer[] }) {
  const { compId, run, locked } = useForm()
  // Labels, switches and values are read from the first layer only. The commands below carry the
  // ids of all layers, so one click asks for the same state even where the layers differed.
  const sections = layers[0] ? layerStyleSections(layers[0]) : []
  const layerIds = layers.map(({ id }) => id)
  const count = sections.filter(({ enabled }) => enabled).length
  return (
    <CollapsibleSection title="Ebenenstile" icon="layers" badge={count || undefined}>
      {sections.map(({ name, label, enabled, params }) => (
        <div key={name}>
          <div className="flex h-8 items-center gap-1">
            <Toggle
              label={<span className="text-xs">{label}</span>}
              ariaLabel={label}
              checked={enabled}
              disabled={locked || layerIds.length === 0}
              className="flex-1"
              onChange={(next) => run('style.enable', { compId, layerIds, style: name, enabled: next })}
            />
            <MenuButton
              size="xs"
              iconSize={16}
              title={`${label}: Aktionen`}
              disabled={locked}
              entries={[
                {
                  label: 'Zurücksetzen',
                  icon: 'restart_alt',
                  onSelect: () => run('style.reset', { compId, layerIds, style: name }),
                },
              ]}
              className="size-6!"
            />
          </div>
          {enabled && (
            <div className="mb-1 ml-1 border-line border-l pl-2">
              <Lines lines={params} layers={layers} />
            </div>
          )}
        </div>
      ))}
    </CollapsibleSection>
  )
}

/** The effects and styles that all selected layers share, changed together. */
export function EffectControlsPanel() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  const selected = useSelectedLayers(comp)
  const seekTicks = useSeekTicks(comp)
  // The hooks stand above these returns because React needs the same hook calls in every render,
  // whether something is selected or not.
  if (!comp || !compId || selected.length === 0)
    return <EmptyState icon="tune" message="Keine Ebene ausgewählt" />
  // Layers without effects are dropped here, so a mixed selection still shows the effects of the
  // rest.
  const able = selected.filter(takesEffects)
  if (able.length === 0) return <EmptyState icon="block" message="Null-Objekte haben keine Effekte" />
  const free = able.filter(({ switches }) => !switches.locked)
  // Of three layers with one locked, the two free ones are the targets and lockedCount is 1. With
  // all three locked, the first alone is shown, the form is locked and lockedCount is 3.
  const targets = free.length > 0 ? free : able.slice(0, 1)
  const locked = free.length === 0
  // A card remains only when each target has a counterpart. Since locked layers are no targets
  // beside free ones, they can't hide an effect that the free ones share.
  const cards = sharedEffectCards(targets)
  // Counts the whole selection and not just the able layers: one able layer beside a null object
  // still gets the shared title.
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
