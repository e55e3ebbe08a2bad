import type { GraphicCompBody, GraphicLayer } from '@/common/graphics'
import { hasModifier, selectionAfterPress } from '@/ui/editor/curves'
import { isStill, type Spot } from '@/ui/shell/kit'
import { trackPointerDrag } from '../../editing'
import { graphicViewStore } from '../../view'
import type { LayerDesk } from '../desk'

type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

/** Selects by a press: Delete and F9 then mean keyframes, and no path. Answers those that can be dragged now. */
export function pressKey(id: string, event: Modifiers): readonly string[] | null {
  const next = selectionAfterPress(graphicViewStore.get().selectedKeyIds, id, event)
  graphicViewStore.set({ selectedKeyIds: next, editingPath: null })
  return next.includes(id) ? next : null
}

/** Selects a layer by a press; answers whether that can go on as a drag. */
export function pressLayer(id: string, press?: Modifiers & Partial<Spot>): boolean {
  const { selectedLayerIds: selected } = graphicViewStore.get()
  const isAdding = press !== undefined && hasModifier(press)
  const without = selected.filter((other) => other !== id)
  // Delete then means the layer, and none of its keys.
  graphicViewStore.set({ selectedKeyIds: [] })
  if (without.length === selected.length)
    graphicViewStore.set({ selectedLayerIds: isAdding ? [...selected, id] : [id] })
  else if (isAdding) graphicViewStore.set({ selectedLayerIds: without })
  else if (press && without.length > 0)
    // Only a click means one of several that are chosen.
    trackPointerDrag(
      () => {},
      (end) => isStill(press as Spot, end) && graphicViewStore.set({ selectedLayerIds: [id] }),
    )
  return !isAdding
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
