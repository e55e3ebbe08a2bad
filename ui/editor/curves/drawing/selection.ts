type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

export const hasModifier = ({ shiftKey, ctrlKey, metaKey }: Modifiers) => shiftKey || ctrlKey || metaKey

/** What a press on a keyframe makes of the selection, in every view of keyframes. */
export function selectionAfterPress(
  selected: readonly string[],
  key: string,
  { shiftKey, ctrlKey, metaKey }: Modifiers,
): readonly string[] {
  const isSelected = selected.includes(key)
  if (ctrlKey || metaKey) return isSelected ? selected.filter((other) => other !== key) : [...selected, key]
  if (shiftKey) return isSelected ? selected : [...selected, key]
  return isSelected ? selected : [key]
}
