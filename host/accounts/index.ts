import { systemFolder } from '@/host/paths'
import { ACCOUNT_PATHS, createAccountService } from '@/platform/accounts'
import type { Shell } from '@/platform/shell'
import { sessionSecret } from './secret'
import { accountStorage } from './storage'

export { SECRET_VARIABLE, sessionSecret } from './secret'

/** Serves the sign-in on the application's own origin, where only its windows can reach it. */
export function registerAccounts(shell: Pick<Shell, 'route'>) {
  const storage = accountStorage(systemFolder('userData'))
  const service = createAccountService({ storage, secret: sessionSecret })
  for (const path of ACCOUNT_PATHS) shell.route(path, service.answer)
}
