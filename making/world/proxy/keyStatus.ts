import { browserKeyStatus, hasBrowserKey } from './browserKeys'
import { hostProxy } from './types'

/** Which services have a key; the keys themselves never come here. */
let keyStatusCache: Record<string, boolean> | null = null
const listeners = new Set<() => void>()

function change(next: Record<string, boolean>) {
  keyStatusCache = next
  for (const listener of listeners) listener()
}

/** For screens that follow the keys. */
export function onKeyStatus(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export async function initKeyStatus(): Promise<Record<string, boolean>> {
  const status = hostProxy ? await hostProxy.getKeyStatus() : browserKeyStatus()
  change(status)
  return status
}

/** False for every service until the status has been loaded. */
export function hasKey(service: string): boolean {
  if (!keyStatusCache) return false
  return keyStatusCache[service] === true || (!hostProxy && hasBrowserKey(service))
}

export const hasKeyAsync = async (service: string): Promise<boolean> =>
  hostProxy ? hostProxy.hasKey(service) : hasBrowserKey(service)

/** Services that borrow another one's key change with it, so the host is asked again. */
async function refresh(service: string, isSet: boolean) {
  if (!keyStatusCache) return
  change(hostProxy ? await hostProxy.getKeyStatus() : { ...keyStatusCache, [service]: isSet })
}

export async function setApiKey(service: string, key: string): Promise<void> {
  const answer = await hostProxy?.setKey(service, key)
  await refresh(service, key !== '')
  if (answer && !answer.success) throw new Error(answer.error)
}

export async function removeApiKey(service: string): Promise<void> {
  const answer = await hostProxy?.removeKey(service)
  await refresh(service, false)
  if (answer && !answer.success) throw new Error(answer.error)
}

/** Named one by one: whoever takes the whole environment ships every key that it holds. */
const BUILT_IN: Readonly<Record<string, string | undefined>> = {
  AUTH_API_URL: import.meta.env?.VITE_AUTH_API_URL,
  CLOUDINARY_CLOUD_NAME: import.meta.env?.VITE_CLOUDINARY_CLOUD_NAME,
  CLOUDINARY_UPLOAD_PRESET: import.meta.env?.VITE_CLOUDINARY_UPLOAD_PRESET,
}

/** A setting that is no secret, such as an address. */
export async function getConfig(name: string): Promise<string | null> {
  if (hostProxy) return hostProxy.getConfig(name)
  return (Object.hasOwn(BUILT_IN, name) && BUILT_IN[name]) || null
}
