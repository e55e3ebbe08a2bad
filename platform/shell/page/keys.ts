import { askShell } from './env'

const EDITING_KEYS = new Set(['a', 'b', 'c', 'i', 'v', 'x', 'y', 'z'])
const BROWSER_KEYS = new Set(['F1', 'F3', 'F5', 'F6', 'F7', 'F11', 'F12', 'BrowserBack', 'BrowserForward'])
const MOVING_KEYS = new Set(['Backspace', 'Delete', 'Home', 'End', 'Insert', 'Enter', 'Tab'])

/** Whether the browser around the page would do something of its own: print, reload, close the window … */
function isBrowserKey(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event
  if (BROWSER_KEYS.has(key) || (key === 'Escape' && shiftKey)) return true
  if (event.getModifierState('AltGraph')) return false
  if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight' || key === 'Home')) return true
  if (!ctrlKey && !metaKey) return false
  // Ctrl+Alt types characters on some keyboards.
  if (ctrlKey && altKey && key.length === 1) return false
  if (key === 'Tab') return true
  return !EDITING_KEYS.has(key.toLowerCase()) && !key.startsWith('Arrow') && !MOVING_KEYS.has(key)
}

const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement &&
      !['button', 'checkbox', 'color', 'file', 'radio', 'range'].includes(target.type)))

/** Handlers of the page may stop an event on its way, so this happens before them, unseen by them. */
function keepFromBrowser(event: Event) {
  event.preventDefault()
  let taken = false
  Object.defineProperty(event, 'defaultPrevented', { get: () => taken })
  event.preventDefault = () => {
    taken = true
  }
}

/** The page alone decides what keys, the wheel and further mouse buttons do. */
export function keepBrowserQuiet() {
  addEventListener('keydown', (event) => isBrowserKey(event) && keepFromBrowser(event), true)
  addEventListener('contextmenu', (event) => isTextField(event.target) || keepFromBrowser(event), true)

  addEventListener('keydown', (event) => {
    if (event.key === 'F11' && !event.defaultPrevented) void askShell('toggleFullScreen').catch(() => {})
  })

  const stopZoom = (event: WheelEvent) => event.preventDefault()
  let stopping = false
  const watchZoom = (event: KeyboardEvent | MouseEvent) => {
    // A listener that may stop the wheel slows down scrolling, so it exists only while Ctrl is down.
    const isDown = event.ctrlKey || event.metaKey
    if (isDown === stopping) return
    stopping = isDown
    if (isDown) addEventListener('wheel', stopZoom, { passive: false })
    else removeEventListener('wheel', stopZoom)
  }
  for (const type of ['keydown', 'keyup', 'pointermove'] as const) {
    addEventListener(type, watchZoom, { capture: true, passive: true })
  }

  addEventListener('mouseup', (event) => {
    if (event.button === 3 || event.button === 4) event.preventDefault()
  })
}
