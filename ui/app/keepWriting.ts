import { listen } from '@/ui/shell/kit'

const MESSAGES = '#global-toast-container, [aria-label="Läufe im Hintergrund"], [data-home-toasts]'

const isField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && element.matches('input, textarea, [contenteditable="true"]')

/** A message that comes up, or a button beside a field, leaves people writing: the next letters are no shortcuts. */
export function keepWriting(): void {
  const onPress = (event: MouseEvent) => {
    const field = document.activeElement
    if (!(event.target instanceof Element) || !isField(field)) return
    const button = event.target.closest('button')
    const box = button?.closest('[data-beside-field]')
    // Whoever comes from elsewhere to a box with a field of its own has left theirs.
    if (box && (box.contains(field) || !box.querySelector('textarea'))) return event.preventDefault()
    if (!event.target.closest(MESSAGES)) return
    // A dialog that a button opens gives the field back, and whoever marked words wants to copy them.
    if (button) event.preventDefault()
    const section = document.querySelector('[aria-label="Bereiche"] [aria-current]')
    const goOn = () => {
      if (section?.matches('[aria-current]') === false) field.blur()
      else if (!button && getSelection()?.isCollapsed !== false) field.focus()
    }
    addEventListener('click', () => setTimeout(goOn), { once: true })
  }
  // The browser undoes what was typed last, also in another field, and would go there.
  const beforeinput = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement)
      event.preventDefault()
  }
  // React writes the words of a text area into the page with every letter, by which the browser undoes each alone.
  const focusin = ({ target }: FocusEvent) => {
    if (target instanceof HTMLTextAreaElement)
      Object.defineProperty(target, 'defaultValue', { writable: true, configurable: true })
  }
  listen(document, { mousedown: onPress, beforeinput, focusin }, true)
}
