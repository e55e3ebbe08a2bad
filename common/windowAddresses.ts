/**
 * Addresses of our own schemes that a browser can't load itself: pages go on writing
 * `local-media://…`, and the window asks our origin under a path that holds the whole address.
 */

import { attempt } from './basics'

const SCHEMED = /^(local-media|local-file):\/\/([\s\S]*)$/i
const PREFIX = '/__local/'

/** The path on our origin, or null for any other address. */
export function toOriginPath(address: string): string | null {
  const [, scheme, rest] = SCHEMED.exec(address.trim()) ?? []
  if (!scheme || rest === undefined) return null
  // Half characters can't be written in an address.
  const whole = rest.replace(/[\ud800-\udfff]/gu, '\ufffd')
  return `${PREFIX}${scheme.toLowerCase()}/${encodeURIComponent(whole)}`
}

/** The address that a path of our origin stands for. */
export function fromOriginPath(path: string): string | null {
  if (!path.startsWith(PREFIX)) return null
  const [scheme, rest = ''] = path.slice(PREFIX.length).split(/[?#]/, 1)[0]!.split('/')
  return attempt(() => `${scheme}://${decodeURIComponent(rest)}`, null)
}
