/*
 * Builds toasts straight in the DOM, with a stylesheet and a container that are made on first use
 * and found again by their ids. `showToast` puts a toast together, takes away one that says the
 * same, and hands back a handle to change its words or close it. The close button, the action, the
 * timer, the abort signal and the handle all end in `removeToast`, so they may come in any order
 * or more than once.
 */
import { inWords } from '@/common/reasons'
import { copyToClipboard } from '@/ui/shell/kit'
import { TOAST_STYLES, type ToastKind } from './looks'

const CONTAINER_ID = 'global-toast-container'
const STYLES_ID = 'global-toast-styles'
/**
 * Sets both the length of the leaving animation in the stylesheet and the wait before the element
 * is removed, so the two can't drift apart.
 */
const LEAVE_MS = 150
const COPIED_MS = 1500

/**
 * The container lets clicks through to the page, and the toasts take them again for themselves.
 * While the root's inline style has `--dialog-width`, toasts fit into the strip beside the dialog:
 * with a window of 1600px and a dialog of 800px that is 800 / 2 - 36 = 364px, held between 192px
 * and 480px.
 */
const STYLES = `
@keyframes gt-slideIn { from { opacity: 0; transform: translateX(40px) } to { opacity: 1; transform: none } }
@keyframes gt-slideOut { from { opacity: 1; transform: none } to { opacity: 0; transform: translateX(40px) } }
#${CONTAINER_ID} { position: fixed; right: calc(24px + var(--side-panel, 0px)); bottom: calc(24px + var(--run-toasts, 0px)); z-index: 99999; display: flex; flex-direction: column;
  align-items: flex-end; gap: 8px; max-width: min(480px, calc(100vw - 48px - var(--side-panel, 0px))); pointer-events: none }
.gt-toast { display: flex; align-items: center; gap: 12px; padding: 12px 12px 12px 16px; border: 1px solid;
  border-radius: 16px; color: var(--color-text); font: 500 14px/20px var(--font-sans); pointer-events: auto;
  backdrop-filter: blur(12px); box-shadow: var(--shadow-float);
  animation: gt-slideIn 520ms cubic-bezier(0.2, 0.8, 0.2, 1) }
.gt-toast.gt-leaving { animation: gt-slideOut ${LEAVE_MS}ms ease-in forwards }
.gt-toast svg { flex: none; width: 18px; height: 18px; fill: none; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round }
.gt-text { min-width: 0; flex: 1; overflow-wrap: anywhere; white-space: pre-line; user-select: text }
.gt-toast button { flex: none; height: 24px; padding: 0 8px; border: 0; border-radius: 12px; background: none;
  color: var(--color-muted); font: 500 12px/24px var(--font-sans) }
.gt-toast button:hover { background: color-mix(in srgb, var(--color-text) 10%, transparent); color: var(--color-text) }
.gt-toast .gt-action { color: var(--color-accent) }
.gt-toast .gt-close { width: 24px; padding: 0; font-size: 18px }
.gt-toast .gt-copied { color: var(--color-success) }
/* An open menu lies above them: one is about to choose from it. */
body:has(> [data-popover]) > #${CONTAINER_ID} { z-index: 990 }
/* Beside an open dialog: its buttons lie where a wide message would. */
:root[style*='--dialog-width'] #${CONTAINER_ID} { right: 24px;
  max-width: clamp(192px, (100vw - var(--dialog-width)) / 2 - 36px, 480px) }
:root[style*='--dialog-width'] .gt-toast { flex-wrap: wrap }
:root[style*='--dialog-width'] .gt-text { flex: 1 1 calc(100% - 66px) }
:root[style*='--dialog-width'] .gt-copy { order: 1; margin-left: 22px }
/* Little is left there in a small window: the words take all of it. */
@media (max-width: 1500px) {
  :root[style*='--dialog-width'] .gt-toast { gap: 4px; padding: 8px 8px 12px 12px }
  :root[style*='--dialog-width'] .gt-text { order: 1; flex-basis: 100% }
  :root[style*='--dialog-width'] .gt-close { margin-left: auto }
  :root[style*='--dialog-width'] .gt-copy { margin-left: -8px }
}
`

export function injectToastStyles(): void {
  // Does nothing without a document, so it can be called where there is no page, and nothing when
  // the styles are already in.
  if (typeof document === 'undefined' || document.getElementById(STYLES_ID)) return
  const style = document.createElement('style')
  style.id = STYLES_ID
  style.textContent = STYLES
  document.head.append(style)
}

function toastContainer(): HTMLElement {
  const existing = document.getElementById(CONTAINER_ID)
  if (existing) return existing
  const container = document.createElement('div')
  container.id = CONTAINER_ID
  container.setAttribute('aria-live', 'polite')
  document.body.append(container)
  return container
}

/** Plays the way out once, however often and by whom it is asked for. */
function removeToast(toast: HTMLElement): void {
  // A toast may already be gone or on its way out when its timer or signal fires; a second call
  // must not start another removal.
  if (!toast.isConnected || toast.classList.contains('gt-leaving')) return
  toast.classList.add('gt-leaving')
  setTimeout(() => toast.remove(), LEAVE_MS)
}

function button(className: string, text: string, onClick: (self: HTMLButtonElement) => void) {
  const element = document.createElement('button')
  element.type = 'button'
  element.className = className
  element.textContent = text
  element.addEventListener('click', (event) => {
    // Keeps the click from handlers on the elements around the toast.
    event.stopPropagation()
    onClick(element)
  })
  return element
}

const copyButton = (message: string): HTMLButtonElement =>
  button('gt-copy', 'Kopieren', async (self) => {
    // When copying fails the label stays as it was, so the button never claims a copy that did not
    // happen.
    if (!(await copyToClipboard(message))) return
    self.textContent = 'Kopiert!'
    self.classList.add('gt-copied')
    setTimeout(() => {
      self.textContent = 'Kopieren'
      self.classList.remove('gt-copied')
    }, COPIED_MS)
  })

export interface ToastAction {
  label: string
  run(): void
  /** Whoever leaves what it acts on no longer sees it. */
  until?: AbortSignal | undefined
}

const actionButton = ({ label, run }: ToastAction, toast: HTMLElement) =>
  button('gt-action', label, () => {
    // The toast starts to leave before `run`, so it goes even if `run` throws.
    removeToast(toast)
    run()
  })

/** Whoever tells of long work says in what is shown how far it is, until that ends. */
export function showToast(message: string, kind: ToastKind, duration: number, action?: ToastAction) {
  const isTrouble = kind === 'error' || kind === 'warning'
  // Logs the message as it came in, before it is put in words, and also where there is no document
  // to show it in.
  console[isTrouble ? 'warn' : 'info'](`[GlobalToast] Showing ${kind}:`, message)
  // Callers get no handle without a page and must allow for undefined.
  if (typeof document === 'undefined') return undefined
  injectToastStyles()
  const look = TOAST_STYLES[kind] ?? TOAST_STYLES.info
  const words = isTrouble ? inWords(message) : message
  const toast = document.createElement('div')
  toast.className = 'gt-toast'
  toast.dataset.kind = kind
  toast.setAttribute('role', kind === 'error' ? 'alert' : 'status')
  // Only the last layer of a CSS background may be a plain colour, so the tint is a gradient
  // between two equal colours.
  toast.style.background = `linear-gradient(${look.tint}, ${look.tint}), color-mix(in srgb, var(--color-surface-2) 94%, transparent)`
  toast.style.borderColor = look.edge

  // Only values from `TOAST_STYLES` go into this markup. The message is set through `textContent`
  // below, so `<b>` in it shows up as typed.
  toast.innerHTML = `<svg viewBox="0 0 24 24" aria-hidden="true" stroke="${look.iconColor}"><path d="${look.icon}"/></svg>`

  const text = document.createElement('span')
  text.className = 'gt-text'
  text.textContent = words
  const close = button('gt-close', '×', () => removeToast(toast))
  close.setAttribute('aria-label', 'Schließen')
  close.title = 'Schließen'
  // An action takes the place of the copy button. What is copied is the message as given, not the
  // words shown for it.
  const further = action ? [actionButton(action, toast)] : look.copies ? [copyButton(message)] : []
  toast.append(text, ...further, close)
  // The loop below walks a copy of `children`, since the live list shrinks with each removal. It
  // compares the words now shown, so a toast that `say` has changed to `… 40 %` no longer matches
  // its first message.
  const container = toastContainer()
  // What happens again is said once more, not once beside itself.
  for (const shown of [...container.children] as HTMLElement[])
    if (shown.dataset.kind === kind && shown.querySelector('.gt-text')?.textContent === words) shown.remove()
  container.append(toast)
  // A duration of 0 sets no timer: the toast stays until something closes it.
  if (duration > 0) setTimeout(() => removeToast(toast), duration)
  action?.until?.addEventListener('abort', () => removeToast(toast), { once: true })
  return {
    say: (now: string) => {
      // A screen reader has told of the work already, and would read out each percent.
      text.ariaLive = 'off'
      text.textContent = now
    },
    // Does nothing if the toast has gone meanwhile, for instance because a newer one with the same
    // words replaced it.
    close: () => removeToast(toast),
  }
}
