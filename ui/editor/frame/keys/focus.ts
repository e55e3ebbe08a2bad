import { type KeyPress, matchesShortcut } from '@/ui/settings'
import { isModalOpen } from '@/ui/shell/kit'

const NON_TEXT_INPUT_TYPES = new Set([
  'range',
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'color',
  'file',
  'image',
])

const RANGE_NAVIGATION_KEYS = new Set([
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
  'Home',
  'End',
  'PageUp',
  'PageDown',
])

/** Whether a key press on that element belongs to entering text or a value. */
export function isTypingTarget(element: Element | EventTarget | null | undefined, key = ''): boolean {
  if (!(element instanceof HTMLElement) || element === document.body) return false
  if (element.isContentEditable) return true
  if (element.tagName === 'TEXTAREA' || element.tagName === 'SELECT') return true
  if (element.tagName !== 'INPUT') return false
  const type = (element.getAttribute('type') ?? 'text').toLowerCase()
  if (!NON_TEXT_INPUT_TYPES.has(type)) return true
  return type === 'range' && RANGE_NAVIGATION_KEYS.has(key)
}

/** Fields hand over what was typed when they are left, also in a window that lies behind others. */
export function leaveField() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement) || !isTypingTarget(field)) return
  const isHeard = document.hasFocus()
  field.blur()
  if (!isHeard) field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
}

/** Widgets that move inside with these keys. */
const WIDGETS = ['tablist', 'radiogroup', 'listbox', 'separator', 'slider']
  .map((role) => `[role=${role}]:not([data-clicked])`)
  .join()

/**
 * A part of the window that handles keys of its own names them, such as
 * `data-owns-keys="Delete Backspace Ctrl+C"`; while it has the focus no command runs for them.
 */
export function isKeyOwnedByFocus(event: KeyPress): boolean {
  const focused = document.activeElement
  if (RANGE_NAVIGATION_KEYS.has(event.key) && focused?.closest(WIDGETS)) return true
  const keys = focused?.closest('[data-owns-keys]')?.getAttribute('data-owns-keys')
  return Boolean(keys?.split(' ').some((key) => matchesShortcut(event, key)))
}

/** Dialogs and open menus have the keys for themselves. */
export const isDialogOpen = (): boolean =>
  isModalOpen() || document.querySelector('[aria-modal="true"], [role="menu"]') !== null

export const shortcutsBlocked = (): boolean =>
  isDialogOpen() || document.querySelector('[data-blocks-shortcuts]') !== null
