/*
 * Finds the key for a service, writes it into an address or its headers, and maps stock addresses
 * to a PC host. The proxy asks resolveKey first and turns to viaPc only when that gave nothing; a
 * found key then goes through injectKey, which returns new objects and leaves the caller's headers
 * untouched.
 */
import { PC_STOCK_HOSTS, SHARE_GOOGLE_KEY, serviceEntry } from '@/common/services'
import { gatewayKey } from './gateway'
import type { UserKeys } from './userKeys'

/** The key for a service: the user's own before that of the environment. */
export function resolveKey(service: string | undefined, userKeys: UserKeys): string | null {
  if (!service) return null
  if (service === 'gateway') return gatewayKey()
  const own = (name: string) => (Object.hasOwn(userKeys, name) ? userKeys[name] : undefined)
  const entry = serviceEntry(service)
  // An empty string counts as no key, so the search goes on. For openai-tts it tries the user's
  // own openai-tts key, then the openai one, then the environment.
  return (
    own(service) ||
    (entry?.aliasOf && own(entry.aliasOf)) ||
    (entry?.env && process.env[entry.env]) ||
    (SHARE_GOOGLE_KEY.has(service) && process.env.GOOGLE_API_KEY) ||
    null
  )
}

interface Addressed {
  url: string
  headers: Record<string, string>
}

export function injectKey(service: string | undefined, key: string, { url, headers }: Addressed): Addressed {
  const entry = service ? serviceEntry(service) : undefined
  switch (entry?.injection) {
    case 'bearer':
      return { url, headers: { ...headers, Authorization: `Bearer ${key}` } }
    case 'header':
      return { url, headers: { ...headers, [entry.header]: `${entry.prefix ?? ''}${key}` } }
    case 'query':
      return {
        url: `${url}${url.includes('?') ? '&' : '?'}${entry.param}=${encodeURIComponent(key)}`,
        headers: { ...headers },
      }
    default:
      return { url, headers: { ...headers } }
  }
}

/** The address at which the PC host asks a stock service with its own key. */
export function viaPc(service: string | undefined, url?: string): string | null {
  const base = process.env.ZQ_PC_STOCK_BASE
  if (!base || !service || !Object.hasOwn(PC_STOCK_HOSTS, service)) return null
  if (url === undefined) return base
  const origin = PC_STOCK_HOSTS[service]!
  // The slash belongs to the match, so a longer host name with the same beginning gives null. For
  // pexels, the origin plus /v1/search becomes the base plus /pexels/v1/search.
  return url.startsWith(`${origin}/`) ? `${base}/${service}${url.slice(origin.length)}` : null
}
