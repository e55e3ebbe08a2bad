import { findLayer, type GraphicCompBody } from '@/common/graphics'

/** The layers that a drag has to move: all that are chosen, but for those that a moved parent carries along. */
export function draggedLayers(
  comp: Pick<GraphicCompBody, 'layers'>,
  layerId: string,
  selectedIds: readonly string[],
): string[] {
  const wanted = selectedIds.includes(layerId) ? selectedIds : [layerId]
  const moved = new Set(wanted.filter((id) => findLayer(comp, id)?.switches.locked === false))
  const isCarried = (id: string) => {
    const passed = new Set([id])
    let parent = findLayer(comp, id)?.parentId
    while (parent && !passed.has(parent)) {
      if (moved.has(parent)) return true
      passed.add(parent)
      parent = findLayer(comp, parent)?.parentId
    }
    return false
  }
  return [...moved].filter((id) => !isCarried(id))
}
