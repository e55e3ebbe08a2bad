import { pasted } from '@/common/basics'
import { ownServers, serverAddress } from '@/host/servers'

export interface BackendPlace {
  baseUrl: string
  key: string
}

interface Embedded {
  baseUrl(): string | null
  key(): Promise<string | null>
}

/** The one that the application runs itself; its port changes with every start. */
let embedded: Embedded = { baseUrl: () => null, key: async () => null }

export function connectBackend(own: Embedded) {
  embedded = own
}

/** One that somebody types to try it, as it will be stored. */
export const triedPlace = ({ baseUrl, key }: BackendPlace): BackendPlace => ({
  baseUrl: serverAddress(baseUrl),
  key: pasted(key),
})

/** One that the user has named counts before the embedded one. Fails with what is missing. */
export async function backendPlace(): Promise<BackendPlace> {
  const { editingAddress, editingKey } = ownServers()
  if (editingAddress && editingKey) return { baseUrl: editingAddress, key: editingKey }
  const baseUrl = embedded.baseUrl()
  if (!baseUrl) throw new Error('DUZ-Backend läuft nicht (keine Basis-URL).')
  const key = await embedded.key()
  if (!key) throw new Error('DUZ-Backend hat keinen API-Schlüssel.')
  return { baseUrl, key }
}
