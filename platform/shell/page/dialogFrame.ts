import { facts } from './env'

const STYLE = `position: fixed; inset: 0; width: 100vw; height: 100vh; max-width: none; max-height: none;
  margin: 0; padding: 0; border: 0; background: transparent; overflow: hidden`

type Method = (...args: never[]) => unknown

/** What a page puts in the place of the browser's own functions from now on must not see a dialog either. */
const own = <F extends Method>(method: F) =>
  Function.prototype.call.bind(method) as Method as (target: unknown, ...args: Parameters<F>) => ReturnType<F>

const create = own(document.createElement) as (document: Document, name: string) => HTMLElement
const attachShadow = own(Element.prototype.attachShadow)
const append = own(Node.prototype.appendChild) as (parent: Node, child: Node) => Node
const setAttribute = own(Element.prototype.setAttribute)
const listen = own(EventTarget.prototype.addEventListener)
const showModal = own(HTMLDialogElement.prototype.showModal)
const focus = own(HTMLElement.prototype.focus)

/**
 * Shows one of the host's dialogs above the page, which can't be used until it is answered. The page has no way to the
 * frame, whose name is all that it takes to answer.
 */
export function showDialogFrame(id: string, order: number) {
  const dialog = create(document, 'dialog') as HTMLDialogElement
  dialog.dataset.hostDialog = String(order)
  dialog.style.cssText = STYLE
  const place = create(document, 'div')
  place.style.cssText = 'width: 100%; height: 100%'
  const frame = create(document, 'iframe')
  setAttribute(
    frame,
    'style',
    `${place.style.cssText}; border: 0; color-scheme: dark; background: transparent`,
  )
  // Browsers tell a page the addresses of its frames.
  setAttribute(frame, 'name', id)
  setAttribute(frame, 'src', `${facts.origin}/dialog.html`)
  listen(frame, 'load', () => focus(frame))
  append(attachShadow(place, { mode: 'closed' }), frame)
  append(dialog, place)
  dialog.addEventListener('cancel', (event) => event.preventDefault())
  append(document.documentElement, dialog)
  showModal(dialog)
}

/** It is gone before its answer arrives, since the next dialog may follow at once; closing it gives the focus back. */
export function closeDialogFrame(order: number) {
  const dialog = document.querySelector<HTMLDialogElement>(`dialog[data-host-dialog="${order}"]`)
  dialog?.close()
  dialog?.remove()
}
