import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf, readJsonFile, writeJsonFile } from '@/host/ground'
import { systemFolder } from '@/host/paths'
import { ACCOUNT_PATHS, type Account, type AccountStorage, createAccountService } from '@/platform/accounts'
import type { Shell } from '@/platform/shell'
import { sessionSecret } from './secret'

export { SECRET_VARIABLE, sessionSecret } from './secret'

const FILE = 'accounts.json'

/** Keeps the accounts of this machine in a file that only its user can read. */
function accountStorage(userData: string): AccountStorage {
  const path = join(userData, FILE)
  const readList = async (file: string) => (await readJsonFile<{ accounts: Account[] }>(file)).accounts
  return {
    async read() {
      try {
        return await readList(path)
      } catch (error) {
        if (codeOf(error) === 'ENOENT') return []
        // Never start anew over a damaged file: its accounts would be lost with the next write.
        const accounts = await readList(`${path}.bak`)
        await copyFile(path, `${path}.damaged-${Date.now()}`)
        return accounts
      }
    },
    async write(accounts) {
      await writeJsonFile(path, { accounts }, { mode: 0o600 })
    },
  }
}

/** Serves the sign-in on the application's own origin, where only its windows can reach it. */
export function registerAccounts(shell: Pick<Shell, 'route'>, userData = systemFolder('userData')) {
  const service = createAccountService({ storage: accountStorage(userData), secret: sessionSecret })
  for (const path of ACCOUNT_PATHS) shell.route(path, service.answer)
}
