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

/** With these, sliders and lists move inside. */
export const NAVIGATION_KEYS: ReadonlySet<string> = new Set([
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
  return type === 'range' && NAVIGATION_KEYS.has(key)
}
