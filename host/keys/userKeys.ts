import { readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf, messageOf, withFileAlone, writeFileWithRetry } from '@/host/ground'
import type { SecretStore } from '@/platform/secrets'

/** What the user entered in the settings, by service or by the name of another credential. */
export type UserKeys = Record<string, string>

const USER_KEYS_FILE = 'api-keys.enc'

export interface UserKeyStore {
  /** The one record that all lookups share. */
  load(): Promise<UserKeys>
  /** In use at once; a write that fails leaves the keys in memory. */
  save(keys: UserKeys): Promise<void>
}

function parseKeys(text: string): UserKeys {
  const value: unknown = JSON.parse(text)
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw new Error('Not a record')
  return value as UserKeys
}

/** Texts by name in one sealed file; that of the services' keys unless another is named. */
export function createUserKeyStore(
  userData: string,
  secrets: SecretStore,
  file = USER_KEYS_FILE,
): UserKeyStore {
  const path = join(userData, file)
  let keys: Promise<UserKeys | null> | undefined
  /** As it was read. Whoever has another one, since that had failed before, lacks what stands in the file. */
  let stored: UserKeys | null = null
  let hasFailed = false

  /** Null when they can't be read. */
  const read = async (): Promise<UserKeys | null> => {
    let stored: string
    try {
      stored = await readFile(path, 'utf8')
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return {}
      console.error('[ApiProxy] Failed to load user keys:', messageOf(error))
      return null
    }
    try {
      return parseKeys(await secrets.unseal(stored))
    } catch (error) {
      try {
        // Written by a run that could not seal.
        return parseKeys(stored)
      } catch {
        console.error('[ApiProxy] Failed to load user keys:', messageOf(error))
        return null
      }
    }
  }

  /** Asks anew until they can be read: they may only wait for a locked key ring. */
  const load = async (): Promise<UserKeys> => {
    keys ??= read().then((found) => (stored = found))
    const asked = keys
    const found = await asked
    if (found) return found
    hasFailed = true
    if (keys === asked) keys = undefined
    return {}
  }

  /** They must not be lost with the next save. */
  const rescueUnreadable = async () => {
    const earlier = await read()
    const all = await load()
    if (earlier) Object.assign(all, { ...earlier, ...all })
    else await rename(path, `${path}.unreadable-${Date.now()}`)
    hasFailed = false
  }

  return {
    load,
    async save(next) {
      await load()
      keys = Promise.resolve(next)
      await withFileAlone(path, async () => {
        if (!(await secrets.canSeal())) throw new Error('Es gibt keinen sicheren Platz für Schlüssel.')
        if (hasFailed && next !== stored) await rescueUnreadable()
        await writeFileWithRetry(path, await secrets.seal(JSON.stringify(await load())), undefined, {
          writeBackup: false,
          mode: 0o600,
        })
      }).catch((error) => {
        console.error('[ApiProxy] Failed to save user keys:', messageOf(error))
        throw error
      })
    },
  }
}
