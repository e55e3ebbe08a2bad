/*
 * Shows the properties of the selected layers. The transformation is offered for any selection and
 * changes the unlocked layers together, while the sections for shapes, solids, text and masks need
 * exactly one selected layer. The frame hands the commands, the frame rate and the lock to the
 * rows through the form context.
 */
import { LAYER_KIND_LABELS, takesEffects } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { EmptyState } from '@/ui/shell/kit'
import { useGraphicEditor } from '../../editing'
import { useSeekTicks } from '../../properties'
import { InspectorFrame } from '../shared/InspectorFrame'
import { Lines } from '../shared/MultiLayerParamRow'
import { useSelectedLayers } from '../shared/selection'
import { FormSection, MaskSection, TextSection } from './LayerSections'
import { linesIn } from './sections'

export function LayerPropertiesPanel() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  const layers = useSelectedLayers(comp)
  const seekTicks = useSeekTicks(comp)
  const [first] = layers
  // Stands below the hooks, since React needs the same hook calls in every render.
  if (!comp || !compId || !first) return <EmptyState icon="tune" message="Keine Ebene ausgewählt" />
  // With three layers selected and one locked, the rows come from the first free layer and change
  // two, though the title still counts three. With none free, the first layer is shown in a locked
  // form.
  const free = layers.filter(({ switches }) => !switches.locked)
  // The text section below is keyed by this layer's id, so another text layer gets a fresh one
  // without state left from the last.
  const one = layers.length === 1 ? first : null
  return (
    <InspectorFrame
      icon="layers"
      title={one ? one.name : `${layers.length} Ebenen`}
      subtitle={one ? LAYER_KIND_LABELS[one.kind] : 'Gemeinsame Eigenschaften'}
      isLayerLocked={one !== null && free.length === 0}
      form={{ ...graphic, compId, fps: comp.fps, seekTicks, locked: free.length === 0 }}
    >
      <CollapsibleSection title="Transformation" icon="open_with">
        <Lines lines={linesIn(free[0] ?? first, 'transform')} layers={free.length > 0 ? free : [first]} />
      </CollapsibleSection>
      {one?.kind === 'shape' && <FormSection layer={one} />}
      {one?.kind === 'solid' && (
        <CollapsibleSection title={LAYER_KIND_LABELS.solid} icon="square">
          <Lines lines={linesIn(one, 'contents')} layers={[one]} />
        </CollapsibleSection>
      )}
      {one?.kind === 'text' && <TextSection key={one.id} layer={one} />}
      {one && takesEffects(one) && one.kind !== 'adjustment' && <MaskSection layer={one} />}
    </InspectorFrame>
  )
}
