import { findLayer, type GraphicCompBody, lineageOf } from '@/common/graphics'

/** The layers that a drag has to move: all that are chosen, but for those that a moved parent carries along. */
export function draggedLayers(
  comp: Pick<GraphicCompBody, 'layers'>,
  layerId: string,
  selectedIds: readonly string[],
): string[] {
  const wanted = selectedIds.includes(layerId) ? selectedIds : [layerId]
  const moved = new Set(wanted.filter((id) => findLayer(comp, id)?.switches.locked === false))
  const isCarried = (layerId: string) =>
    lineageOf(comp, layerId).some(({ id }) => id !== layerId && moved.has(id))
  return [...moved].filter((id) => !isCarried(id))
}
