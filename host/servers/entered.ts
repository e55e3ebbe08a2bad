import { isAbsolute } from 'node:path'

const HERE = /^(127\.0\.0\.1|localhost|\[::1\])$/

/** People copy addresses with and without their protocol, and with the path of a request. */
function addressOf(text: string): URL {
  const whole = text.includes('://') ? text : `http://${text}`
  const address = URL.canParse(whole) ? new URL(whole) : null
  if (!address || !/^https?:$/.test(address.protocol)) throw new Error(`„${text}“ ist keine Adresse.`)
  return address
}

/** The address that requests are appended to. */
export function modelAddress(text: string): string {
  if (!text) return ''
  const { origin, pathname } = addressOf(text)
  return origin + pathname.replace(/\/+$/, '').replace(/\/v1(\/chat\/completions|\/models)?$/, '')
}

/** A folder stays as it is, and so does an address; all names of this computer are one. */
export function generationServer(text: string): string {
  if (!text || isAbsolute(text)) return text
  const { hostname, protocol, port, origin, pathname } = addressOf(text)
  if (HERE.test(hostname) && protocol === 'http:') return `http://127.0.0.1:${port || '80'}`
  return origin + pathname.replace(/\/+$/, '')
}
