import type { GraphicCompBody, GraphicLayer } from '@/common/graphics'
import { selectionAfterPress } from '@/ui/editor/curves'
import { graphicViewStore } from '../../view'
import type { LayerDesk } from '../desk'

type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

/** Selects by a press; answers the selected keys when they can be dragged now. */
export function pressKey(id: string, event: Modifiers): readonly string[] | null {
  const next = selectionAfterPress(graphicViewStore.get().selectedKeyIds, id, event)
  graphicViewStore.set({ selectedKeyIds: next })
  return next.includes(id) ? next : null
}

/** What a press on a layer makes of the selection, by its bar. */
export function layerSelectionAfter(
  selected: readonly string[],
  id: string,
  { shiftKey }: Pick<MouseEvent, 'shiftKey'>,
): readonly string[] {
  const isSelected = selected.includes(id)
  if (shiftKey) return isSelected ? selected.filter((other) => other !== id) : [...selected, id]
  return isSelected ? selected : [id]
}

/** What is meant by one layer: all that are chosen with it, or that alone. */
export function layersWith(comp: Pick<GraphicCompBody, 'layers'> | null, id: string): GraphicLayer[] {
  const { selectedLayerIds: chosen } = graphicViewStore.get()
  const meant = chosen.includes(id) ? chosen : [id]
  return comp?.layers.filter((layer) => meant.includes(layer.id)) ?? []
}

/** Changes each of them that may be changed so, as one step. */
export function changeWith(
  { compId, run, can, getComp }: LayerDesk,
  command: string,
  id: string,
  change: object,
  coalesceKey = JSON.stringify([command, id, change]),
) {
  for (const { id: layerId } of layersWith(getComp(), id)) {
    const params = { compId, layerId, ...change }
    if (can(command, params) === true) run(command, params, { coalesceKey })
  }
}
