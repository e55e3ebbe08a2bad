import { listen } from '../events'

/**
 * The `ref` of fields that hand over what was typed when they are left. A press elsewhere may choose something else,
 * whose values then stand in the same field: so it is left before anybody else hears of the press.
 */
export function leaveBeforePress(field: HTMLElement | null) {
  const press = ({ target }: PointerEvent) => {
    if (field && document.activeElement === field && !field.contains(target as Node)) field.blur()
  }
  return listen(window, { pointerdown: press }, true)
}
