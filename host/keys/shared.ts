import { resolveKey } from './lookup'
import type { UserKeyStore } from './userKeys'

let store: UserKeyStore | undefined

export function shareKeys(keys: UserKeyStore) {
  store = keys
}

/** The key of a service, for what the host sends by itself. */
export const keyOf = async (service: string): Promise<string | null> =>
  resolveKey(service, (await store?.load()) ?? {})
