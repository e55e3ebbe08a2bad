/*
 * Turns remote state notices from the host into one line of text at the bottom edge of the page.
 * `bannerText` picks the words without touching the document, while `showRemoteState` remembers
 * the connection state between notices and writes the text into a single element that it creates
 * on first use.
 */
import type { HostConnection } from './connection'
import type { RemoteState } from './contract/records'
import { inner } from './members'

const STYLE = `position: fixed; left: 50%; bottom: 0; transform: translateX(-50%); z-index: 2147483647;
  padding: 3px 12px; border-radius: 6px 6px 0 0; background: rgb(20 20 20 / 0.92); color: #eee;
  font: 12px/1.4 system-ui, sans-serif; white-space: nowrap; pointer-events: none`

export function bannerText(offline: boolean, { uploading }: RemoteState): string {
  if (offline) return 'Verbindung zum PC unterbrochen – die Arbeit läuft dort weiter, ich verbinde mich neu…'
  // A finished upload, or one with 0 of 0, gives no text, which also keeps 0 / 0 out of the
  // percentage below. 3 of 8 shows as 38 %.
  if (!uploading || !(uploading.sent < uploading.total)) return ''
  return `${uploading.name} wird zum PC gesendet: ${Math.round((uploading.sent / uploading.total) * 100)} %`
}

/** One line above the page and below its messages, drawn without its components: it shows even while the page waits for the PC. */
export function showRemoteState(host: HostConnection) {
  let offline = false
  host.subscribe(inner.remote.state.message, (payload) => {
    const state = payload as RemoteState
    // A notice without `online` leaves the last known state as it was.
    if (typeof state.online === 'boolean') offline = !state.online
    const text = bannerText(offline, state)
    let banner = document.getElementById('remote-state')
    if (!banner) {
      banner = document.createElement('div')
      banner.id = 'remote-state'
      banner.setAttribute('role', 'status')
      banner.style.cssText = STYLE
      document.body.append(banner)
    }
    banner.textContent = text
    banner.hidden = text === ''
  })
}
