import { listen } from '@/ui/shell/kit'

const MESSAGES = '#global-toast-container, [aria-label="Läufe im Hintergrund"], [data-home-toasts]'

const isField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && element.matches('input, textarea, [contenteditable="true"]')

/** A message that comes up, or a button beside a field, leaves people writing: the next letters are no shortcuts. */
export function keepWriting(): void {
  const onPress = (event: MouseEvent) => {
    const field = document.activeElement
    if (!(event.target instanceof Element) || !isField(field)) return
    const box = event.target.closest('button')?.closest('[data-beside-field]')
    // Whoever comes from elsewhere to a box with a field of its own has left theirs.
    if (box && (box.contains(field) || !box.querySelector('textarea'))) return event.preventDefault()
    const message = event.target.closest(MESSAGES)
    if (!message) return
    const section = document.querySelector('[aria-label="Bereiche"] [aria-current]')
    const goOn = () => {
      // Whoever marked words wants to copy them, and a button may lead elsewhere.
      const isLost = document.activeElement === document.body || message.contains(document.activeElement)
      const isLeft = !field.isConnected || section?.matches('[aria-current]') === false
      if (isLost && !isLeft && getSelection()?.isCollapsed !== false) field.focus()
    }
    addEventListener('click', () => setTimeout(goOn), { once: true })
  }
  // The browser undoes what was typed last, also in another field, and would go there.
  const beforeinput = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement)
      event.preventDefault()
  }
  listen(document, { mousedown: onPress, beforeinput }, true)
}
