import { changeServers } from '@/making/model'

const ADDRESS = 'duz_base_url'
const KEY = 'duz_api_key'

/** What is left out stays as it is, an empty text is forgotten. The host seals the key. */
export const setDuzCredentials = ({ baseUrl, apiKey }: { baseUrl?: string; apiKey?: string }) =>
  changeServers({ editingAddress: baseUrl, editingKey: apiKey })

export const clearDuzCredentials = () => setDuzCredentials({ baseUrl: '', apiKey: '' })

/** The address of a backend in place of the embedded one; its key stays in the host. */
export async function storedDuzCredentials() {
  const stored = await globalThis.desktopApi?.servers.get()
  return { baseUrl: stored?.editingAddress ?? '', hasKey: stored?.hasEditingKey ?? false }
}

/** The application brings a backend of its own, so that every window of it has one. */
export const isDuzConfigured = () => typeof globalThis.desktopApi?.duzAPI?.ask === 'function'

/** A key that once lay open in the page's storage moves to the host. */
export async function takeOverDuzCredentials(): Promise<void> {
  const [baseUrl, apiKey] = [localStorage.getItem(ADDRESS), localStorage.getItem(KEY)]
  if (baseUrl === null && apiKey === null) return
  if (baseUrl && apiKey && !(await storedDuzCredentials()).hasKey)
    await setDuzCredentials({ baseUrl, apiKey })
  localStorage.removeItem(ADDRESS)
  localStorage.removeItem(KEY)
}
