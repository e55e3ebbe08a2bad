import { createStore, shallowEqual } from '@/common/store'
import { browserKeyStatus, hasBrowserKey } from './browserKeys'
import { hostProxy } from './types'

/** Which services have a key, once that is known: a new record with each change. The keys themselves never come here. */
export const keyStatus = createStore<Record<string, boolean> | null>(null)

export async function initKeyStatus(): Promise<Record<string, boolean>> {
  const status = hostProxy ? await hostProxy.getKeyStatus() : browserKeyStatus()
  keyStatus.set((known) => (shallowEqual(known, status) ? known : status))
  return status
}

/** False for every service until the status has been loaded. */
export function hasKey(service: string): boolean {
  const known = keyStatus.get()
  return known !== null && (known[service] === true || (!hostProxy && hasBrowserKey(service)))
}

export const hasKeyAsync = async (service: string): Promise<boolean> =>
  hostProxy ? hostProxy.hasKey(service) : hasBrowserKey(service)

/** Services that borrow another one's key change with it, so the host is asked again. */
async function refresh(service: string, isSet: boolean) {
  const known = keyStatus.get()
  if (known) keyStatus.set(hostProxy ? await hostProxy.getKeyStatus() : { ...known, [service]: isSet })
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
