import { listen } from '@/ui/shell/kit'

const MESSAGES = '#global-toast-container, [aria-label="Läufe im Hintergrund"], [data-home-toasts]'

const isField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && element.matches('input, textarea, [contenteditable="true"]')

/** A click on a message that has come up leaves people in their field: the next letters are no shortcuts. */
export function keepWriting(): () => void {
  const onPress = (event: MouseEvent) => {
    const field = document.activeElement
    const message = event.target instanceof Element && event.target.closest(MESSAGES)
    if (!message || !isField(field)) return
    const goOn = () => {
      // Whoever marked words wants to copy them, and a button may lead elsewhere.
      const isLost = document.activeElement === document.body || message.contains(document.activeElement)
      if (isLost && field.isConnected && getSelection()?.isCollapsed !== false) field.focus()
    }
    addEventListener('click', () => setTimeout(goOn), { once: true })
  }
  return listen(document, { mousedown: onPress }, true)
}
