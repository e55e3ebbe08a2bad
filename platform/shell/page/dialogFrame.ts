import { facts } from './env'

const STYLE = `position: fixed; inset: 0; width: 100vw; height: 100vh; max-width: none; max-height: none;
  margin: 0; padding: 0; border: 0; background: transparent; overflow: hidden`

/** Shows one of the host's dialogs above the page, which can't be used until it is answered. */
export function showDialogFrame(id: string) {
  const dialog = document.createElement('dialog')
  dialog.dataset.hostDialog = id
  dialog.style.cssText = STYLE
  const frame = document.createElement('iframe')
  frame.src = `${facts.origin}/dialog.html#${id}`
  frame.style.cssText = 'width: 100%; height: 100%; border: 0; color-scheme: dark; background: transparent'
  frame.addEventListener('load', () => frame.focus())
  dialog.append(frame)
  dialog.addEventListener('cancel', (event) => event.preventDefault())
  const focused = document.activeElement
  dialog.addEventListener('close', () => {
    dialog.remove()
    if (focused instanceof HTMLElement) focused.focus()
  })
  document.documentElement.append(dialog)
  dialog.showModal()
}

export function closeDialogFrame(id: string) {
  document.querySelector<HTMLDialogElement>(`dialog[data-host-dialog="${id}"]`)?.close()
}
