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
  let keys: Promise<UserKeys> | undefined
  let isUnreadable = false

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

  const load = () => {
    keys ??= read().then((found) => {
      isUnreadable = found === null
      return found ?? {}
    })
    return keys
  }

  /** They must not be lost with the next save; they may only have waited for a locked key ring. */
  const rescueUnreadable = async () => {
    const earlier = await read()
    const all = await load()
    if (earlier) Object.assign(all, { ...earlier, ...all })
    else await rename(path, `${path}.unreadable-${Date.now()}`)
    isUnreadable = false
  }

  return {
    load,
    async save(next) {
      await load()
      keys = Promise.resolve(next)
      await withFileAlone(path, async () => {
        if (!(await secrets.canSeal())) throw new Error('Es gibt keinen sicheren Platz für Schlüssel.')
        if (isUnreadable) await rescueUnreadable()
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
