/**
 * Carries compositions and graphic effects through browser drag and drop, each under a MIME type
 * of its own. The drag functions write, the `has` tests read just the type list, and the `dropped`
 * readers give null for foreign data.
 */
const COMPOSITION = 'application/x-graphic-comp'
const EFFECT = 'application/x-graphic-effect'

export interface DraggedEffect {
  effectId: string
  presetId?: string
}

export function dragComposition(data: DataTransfer, compId: string, name: string) {
  data.setData(COMPOSITION, compId)
  data.setData('text/plain', name)
  data.effectAllowed = 'copy'
}

export function dragEffect(data: DataTransfer, effect: DraggedEffect, name: string) {
  data.setData(EFFECT, JSON.stringify(effect))
  data.setData('text/plain', name)
  data.effectAllowed = 'copy'
}

/** While something is dragged, only its kind can be seen. */
export const hasComposition = ({ types }: DataTransfer) => types.includes(COMPOSITION)
export const hasEffect = ({ types }: DataTransfer) => types.includes(EFFECT)

export const droppedComposition = (data: DataTransfer): string | null => data.getData(COMPOSITION) || null

/**
 * `getData` answers an absent type with an empty string, which `JSON.parse` would throw on.
 */
export function droppedEffect(data: DataTransfer): DraggedEffect | null {
  const text = data.getData(EFFECT)
  return text ? (JSON.parse(text) as DraggedEffect) : null
}
