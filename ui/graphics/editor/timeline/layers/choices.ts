/*
 * Supplies the labels a closed layer row shows and the menu entries behind them, for blend mode,
 * matte and parent. What an entry does goes through `changeWith`, so it reaches the layers
 * selected together with this one, as far as `can` allows it for each. A matte or parent that
 * can't be found among the layers is labelled like none.
 */
import {
  BLEND_GROUP_LABELS,
  BLEND_MODES,
  findLayer,
  type GraphicCompBody,
  type GraphicLayer,
  type MatteMode,
} from '@/common/graphics'
import type { MenuEntry } from '@/ui/shell/kit'
import type { LayerDesk } from '../desk'
import { changeWith } from '../keys/selection'

const MATTE_MODE_LABELS: Readonly<Record<MatteMode, string>> = {
  alpha: 'Alpha',
  alphaInverted: 'Alpha invertiert',
  luma: 'Luma',
  lumaInverted: 'Luma invertiert',
}
/**
 * Follows the order written above, which is therefore also the order in the menu.
 */
const MATTE_MODES = Object.keys(MATTE_MODE_LABELS) as MatteMode[]

const NONE = 'Keine'

export const blendModeLabel = ({ blendMode }: GraphicLayer) =>
  BLEND_MODES.find(({ id }) => id === blendMode)?.label ?? 'Normal'

/**
 * A heading is put in where the group differs from that of the mode before; the first mode has
 * none before it and gets one too. Modes of one group must stand side by side in `BLEND_MODES`, or
 * their heading would come up twice.
 */
export const blendModeEntries = (desk: LayerDesk, { id, blendMode }: GraphicLayer): MenuEntry[] =>
  BLEND_MODES.flatMap((mode, index) => [
    mode.group !== BLEND_MODES[index - 1]?.group && { heading: BLEND_GROUP_LABELS[mode.group] },
    {
      label: mode.label,
      checked: mode.id === blendMode,
      onSelect: () => changeWith(desk, 'layer.blendMode', id, { mode: mode.id }),
    },
  ])

export function matteLabel(comp: Pick<GraphicCompBody, 'layers'>, { trackMatte }: GraphicLayer): string {
  const source = trackMatte && findLayer(comp, trackMatte.layerId)
  return source ? `${source.name} · ${MATTE_MODE_LABELS[trackMatte.mode]}` : NONE
}

/** Every layer above can hide or show parts of this one. */
export function matteEntries(desk: LayerDesk, { id, trackMatte }: GraphicLayer): MenuEntry[] {
  const layers = desk.getComp()?.layers ?? []
  // Upper layers come first in the list, so those before this one lie above it: of [A, B, C], C
  // can choose A or B, and A has nothing but 'Keine'.
  const above = layers.slice(
    0,
    layers.findIndex((layer) => layer.id === id),
  )
  const choose = (matte: GraphicLayer['trackMatte']) => () =>
    changeWith(desk, 'layer.matte.set', id, { matte })
  return [
    { label: NONE, checked: !trackMatte, onSelect: choose(null) },
    ...above.flatMap((source): MenuEntry[] => [
      { heading: source.name },
      ...MATTE_MODES.map((mode) => ({
        label: MATTE_MODE_LABELS[mode],
        checked: trackMatte?.layerId === source.id && trackMatte.mode === mode,
        onSelect: choose({ layerId: source.id, mode }),
      })),
    ]),
  ]
}

/**
 * `||` rather than `??`, so a parent with an empty name also reads 'Keine'.
 */
export const parentLabel = (comp: Pick<GraphicCompBody, 'layers'>, { parentId }: GraphicLayer): string =>
  (parentId && findLayer(comp, parentId)?.name) || NONE

export function parentEntries(desk: LayerDesk, layer: GraphicLayer): MenuEntry[] {
  const { compId, can, getComp } = desk
  const others = (getComp()?.layers ?? []).filter(({ id }) => id !== layer.id)
  // No parent is sent as undefined, while the matte above is cleared with null.
  const choose = (parentId?: string) => () => changeWith(desk, 'layer.parent.set', layer.id, { parentId })
  return [
    { label: NONE, checked: !layer.parentId, onSelect: choose() },
    ...others.map(({ id, name }) => {
      // Asked for each candidate while the menu is built. Anything but true is the reason for a
      // refusal and becomes the tooltip of the disabled entry.
      const verdict = can('layer.parent.set', { compId, layerId: layer.id, parentId: id })
      return {
        label: name,
        checked: layer.parentId === id,
        disabled: verdict !== true,
        title: verdict === true ? undefined : verdict,
        onSelect: choose(id),
      }
    }),
  ]
}
