import { type KeyPress, matchesShortcut } from '@/ui/settings'
import { isModalOpen, isTypingTarget, NAVIGATION_KEYS } from '@/ui/shell/kit'

export { isTypingTarget }

/** Fields hand over what was typed when they are left, also in a window that lies behind others. */
export function leaveField() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement) || !isTypingTarget(field)) return
  const isHeard = document.hasFocus()
  field.blur()
  if (!isHeard) field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
}

/** Widgets that move inside with these keys, some of them only for those who came by the Tab key. */
const WIDGETS =
  '[role=listbox], [role=separator], [role=slider]:not([data-steps-film]), ' +
  '[data-by-keys] :is([role=tablist], [role=radiogroup])'

/**
 * A part of the window that handles keys of its own names them, such as
 * `data-owns-keys="Delete Backspace Ctrl+C"`; while it has the focus no command runs for them.
 */
export function isKeyOwnedByFocus(event: KeyPress): boolean {
  const focused = document.activeElement
  if (NAVIGATION_KEYS.has(event.key) && focused?.closest(WIDGETS)) return true
  // Whoever has gone from a field to a tab, or typed a number, may still mean letters by it.
  if (event.key === 'Backspace' && focused?.matches('[role=tab], [data-number]')) return true
  const keys = focused?.closest('[data-owns-keys]')?.getAttribute('data-owns-keys')
  return Boolean(keys?.split(' ').some((key) => matchesShortcut(event, key)))
}

/** Dialogs and open menus have the keys for themselves. */
export const isDialogOpen = (): boolean =>
  isModalOpen() || document.querySelector('[aria-modal="true"], [role="menu"]') !== null

export const shortcutsBlocked = (): boolean =>
  isDialogOpen() || document.querySelector('[data-blocks-shortcuts]') !== null
