/*
 * Finds the keys that the browser keeps in its local storage and puts each where its service looks
 * for it, in a header or in the address. Both ways go through storedKey, so an unknown service or
 * a missing key leaves the request as it was.
 */
import { browserKeyName, SERVICE_KEY_MAP, serviceEntry } from '@/common/services'

const SERVICES = Object.entries(SERVICE_KEY_MAP)
  .filter(([, { injection, aliasOf }]) => injection !== 'none' && !aliasOf)
  .map(([service]) => service)

/**
 * An entry that needs no key, or is an alias, is not in SERVICES and gives null without a look
 * into the storage.
 */
const storedKey = (service: string | undefined) =>
  service && SERVICES.includes(service) ? localStorage.getItem(browserKeyName(service)) : null

export const hasBrowserKey = (service: string): boolean => Boolean(storedKey(service))

export const browserKeyStatus = (): Record<string, boolean> =>
  Object.fromEntries(SERVICES.map((service) => [service, hasBrowserKey(service)]))

export function browserKeyHeader(service: string | undefined): Record<string, string> {
  const key = storedKey(service)
  const entry = key && serviceEntry(service!)
  if (!entry) return {}
  if (entry.injection === 'bearer') return { Authorization: `Bearer ${key}` }
  // A service that wants its key in the address gets no header here; browserKeyedAddress serves
  // it.
  return entry.injection === 'header' ? { [entry.header]: `${entry.prefix ?? ''}${key}` } : {}
}

/** The address with the key in it, for services that look for it there. */
export function browserKeyedAddress(service: string | undefined, url: string): string {
  const key = storedKey(service)
  const entry = key && serviceEntry(service!)
  return entry && entry.injection === 'query'
    ? `${url}${url.includes('?') ? '&' : '?'}${entry.param}=${encodeURIComponent(key)}`
    : url
}

export const storedBrowserKeys = () =>
  SERVICES.flatMap((service) => {
    const value = storedKey(service)
    return value ? [{ service, storageKey: browserKeyName(service), value }] : []
  })
