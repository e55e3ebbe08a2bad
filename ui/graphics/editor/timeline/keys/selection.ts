import { graphicViewStore } from '../../view'

type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

export const hasModifier = ({ shiftKey, ctrlKey, metaKey }: Modifiers) => shiftKey || ctrlKey || metaKey

/** What a press on a key makes of the selection. */
export function keySelectionAfter(
  selected: readonly string[],
  id: string,
  { shiftKey, ctrlKey, metaKey }: Modifiers,
): readonly string[] {
  const isSelected = selected.includes(id)
  if (shiftKey) return isSelected ? selected : [...selected, id]
  if (ctrlKey || metaKey) return isSelected ? selected.filter((other) => other !== id) : [...selected, id]
  return isSelected ? selected : [id]
}

/** Selects by a press; answers the selected keys when they can be dragged now. */
export function pressKey(id: string, event: Modifiers): readonly string[] | null {
  const next = keySelectionAfter(graphicViewStore.get().selectedKeyIds, id, event)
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
