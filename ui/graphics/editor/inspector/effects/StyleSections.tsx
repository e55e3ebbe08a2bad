/*
 * Draws a toggle and a reset menu for each layer style, with the values of the style below while
 * it is on. The first layer decides what is shown, and each command carries the ids of all given
 * layers, so they are changed together. The command runner, the composition id and the lock come
 * from the form around it.
 */
import type { GraphicLayer } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { MenuButton, Toggle } from '@/ui/shell/kit'
import { useForm } from '../shared/FormContext'
import { Lines } from '../shared/MultiLayerParamRow'
import { layerStyleSections } from './cards'

/** What every layer can wear: shadow, glow, outline and the like. */
export function StyleSections({ layers }: { layers: readonly GraphicLayer[] }) {
  const { compId, run, locked } = useForm()
  // No layers give no sections; layers that differ from the first are not told apart here.
  const sections = layers[0] ? layerStyleSections(layers[0]) : []
  const layerIds = layers.map(({ id }) => id)
  // Two styles switched on give 2; a count of 0 is passed on as undefined.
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
                  // The menu depends on the lock alone, so a style that is off can be reset too.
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
