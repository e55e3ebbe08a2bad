import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import { pasted } from '@/common/basics'

const HERE = /^(127\.0\.0\.1|localhost|\[::1\])$/

/** People copy addresses with and without their protocol, and with the path of a request. */
const ADDRESS = /^(?:(https?)[:/]+)?((?:[\p{L}\d_.-]+|\[[\da-f:]+\])(?::\d+)?(?:[/?].*)?)$/iu

/** A name of the internet: without protection its server takes no orders, and others could read the key. */
const IS_OUTSIDE = /^([\p{L}\d-]+\.)+(?!(local|lan|home|box|internal)\b)\p{L}{2,}(\/|$)/iu

function addressOf(text: string): URL {
  const [, protocol, rest = ''] = ADDRESS.exec(text) ?? []
  const address = URL.parse(`${protocol ?? (IS_OUTSIDE.test(rest) ? 'https' : 'http')}://${rest}`)
  if (!address) throw new Error(`„${text}“ ist keine Adresse.`)
  return address
}

/** The address that requests are appended to. */
export function modelAddress(typed: string): string {
  const text = pasted(typed)
  if (!text) return ''
  const { origin, pathname } = addressOf(text)
  return origin + pathname.replace(/\/+$/, '').replace(/\/v1(\/chat\/completions|\/models)?$/, '')
}

/** A folder stays as it is, and so does an address; all names of this computer are one. */
export function generationServer(typed: string): string {
  const text = pasted(typed).replace(/^~(?=\/|$)/, homedir())
  if (!text || isAbsolute(text)) return text
  const { hostname, protocol, port, origin, pathname } = addressOf(text)
  if (HERE.test(hostname) && protocol === 'http:') return `http://127.0.0.1:${port || '80'}`
  return origin + pathname.replace(/\/+$/, '')
}
