import type { OutgoingHttpHeaders } from 'node:http'

/** Headers that are always secrets, whoever set them. */
const SECRET_HEADERS = ['authorization', 'proxy-authorization', 'cookie']

interface Addressed {
  url: URL
  headers: OutgoingHttpHeaders
  /** Names of the further headers that carry a secret. */
  secretHeaders: readonly string[]
}

/** Where a redirect leads. A secret is only for the host it was meant for, and only while nobody can read along. */
export function redirected({ url, headers, secretHeaders }: Addressed, location: string): Addressed {
  const next = new URL(location, url)
  if (!/^https?:$/.test(next.protocol)) throw new Error(`Redirect to unsupported scheme: ${next.protocol}`)
  const isSafe = next.host === url.host && (next.protocol === url.protocol || next.protocol === 'https:')
  if (isSafe) return { url: next, headers, secretHeaders }
  const secret = new Set([...SECRET_HEADERS, ...secretHeaders.map((name) => name.toLowerCase())])
  const open = Object.entries(headers).filter(([name]) => !secret.has(name.toLowerCase()))
  return { url: next, headers: Object.fromEntries(open), secretHeaders: [] }
}
