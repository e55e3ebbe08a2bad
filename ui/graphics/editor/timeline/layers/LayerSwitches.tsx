/*
 * Draws a layer's on/off buttons from one table, in the order of that table. A click sends the
 * opposite of the shown state through `changeWith`, so when several layers are selected they all
 * get the value meant for the clicked one, and aren't flipped one by one.
 */
import { findEffectsGroup, type GraphicLayer, type LayerSwitches as Switches } from '@/common/graphics'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { hideShyLayers } from '../../view'
import { useDesk } from '../desk'
import { changeWith } from '../keys/selection'

interface SwitchDefinition {
  name: keyof Switches
  title: string
  icon: string
  offIcon?: string
  /** Others have an empty place there. */
  isFor?: (layer: GraphicLayer) => boolean
  /** What counts for layers that say nothing. */
  initial?: boolean
}

const SWITCHES: readonly SwitchDefinition[] = [
  { name: 'visible', title: 'Sichtbar', icon: 'visibility', offIcon: 'visibility_off' },
  { name: 'solo', title: 'Solo', icon: 'radio_button_checked', offIcon: 'radio_button_unchecked' },
  { name: 'locked', title: 'Sperren', icon: 'lock', offIcon: 'lock_open' },
  { name: 'shy', title: 'Scheu', icon: 'person_off', offIcon: 'person' },
  {
    name: 'collapse',
    title: 'Transformationen falten',
    icon: 'unfold_less',
    isFor: ({ kind }) => kind === 'precomp',
  },
  {
    name: 'fx',
    title: 'Effekte ein/aus',
    icon: 'auto_awesome',
    initial: true,
    isFor: (layer) => findEffectsGroup(layer) !== null,
  },
  { name: 'motionBlur', title: 'Bewegungsunschärfe', icon: 'motion_blur' },
]

export function LayerSwitches({ layer }: { layer: GraphicLayer }) {
  const desk = useDesk()
  return SWITCHES.map(({ name, title, icon, offIcon, isFor, initial = false }) => {
    // As large as a button, so the switches after it keep their column from row to row.
    if (isFor && !isFor(layer)) return <span key={name} className="size-6 shrink-0" />
    // `initial` counts only where the layer has no value; a stored false stays false. A layer
    // without an `fx` value thus shows it as on, and the first click writes false.
    const isOn = layer.switches[name] ?? initial
    return (
      <PlainButton
        key={name}
        label={title}
        aria-pressed={isOn}
        onClick={() => {
          changeWith(desk, 'layer.switch', layer.id, { switch: name, value: !isOn })
          // The composition is read again here, after the change, as `layer` is still the one from
          // the last render.
          if (name === 'shy') hideShyLayers(desk.getComp())
        }}
        className={cx(
          'grid size-6 shrink-0 place-items-center rounded hover:bg-text/10',
          isOn ? 'text-text' : 'text-muted opacity-45',
        )}
      >
        <Icon name={isOn ? icon : (offIcon ?? icon)} size={15} />
      </PlainButton>
    )
  })
}
