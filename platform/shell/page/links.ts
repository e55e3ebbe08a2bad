import { askShell, facts } from './env'

const isForeign = (address: string) =>
  /^(?:https?|mailto):/i.test(address) && !address.startsWith(`${facts.origin}/`)

const openOutside = (address: string) => void askShell('openExternal', address).catch(() => {})

/** Web pages and addresses for mail open in the user's own programs, never as a window with access to the computer's files. */
export function sendLinksOutside() {
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !link) return
    if (isForeign(link.href)) {
      event.preventDefault()
      openOutside(link.href)
    } else if (event.type === 'auxclick' || event.ctrlKey || event.metaKey || event.shiftKey) {
      event.preventDefault()
    }
  }
  addEventListener('click', onClick)
  addEventListener('auxclick', onClick)

  const { open } = window
  window.open = (url, target, features) => {
    const address = url ? new URL(url, location.href).href : ''
    if (!isForeign(address)) return open.call(window, url, target, features)
    openOutside(address)
    return null
  }
}
