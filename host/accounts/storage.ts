import { join } from 'node:path'
import { codeOf, messageOf, readJsonFile, setAside, writeJsonFile } from '@/host/ground'
import type { Account, AccountStorage } from '@/platform/accounts'

async function readList(path: string): Promise<Account[]> {
  const { accounts } = await readJsonFile<{ accounts?: Account[] }>(path)
  if (!Array.isArray(accounts)) throw new SyntaxError(`No accounts in ${path}`)
  return accounts
}

/** Keeps the accounts of this machine in a file that only its user can read. */
export function accountStorage(userData: string): AccountStorage {
  const path = join(userData, 'accounts.json')
  return {
    async read() {
      try {
        return await readList(path)
      } catch (error) {
        if (codeOf(error) === 'ENOENT') return []
        // What can't be read at the moment is not damaged.
        if (codeOf(error)) throw error
        const earlier = await readList(`${path}.bak`).catch(() => [])
        // Kept, whatever is written next. Without any account left, people can at least register again.
        const aside = await setAside(path)
        console.warn(`[accounts] damaged, kept as ${aside}:`, messageOf(error))
        if (earlier.length) await writeJsonFile(path, { accounts: earlier }, { mode: 0o600 })
        return earlier
      }
    },
    async write(accounts) {
      await writeJsonFile(path, { accounts }, { mode: 0o600 })
    },
  }
}
