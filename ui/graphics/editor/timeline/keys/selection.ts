import { selectionAfterPress } from '@/ui/editor/curves'
import { graphicViewStore } from '../../view'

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
