import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Context, OPERATIONS } from './operations'
import { type Account, type AccountStorage, ProtocolError } from './records'
import { createSessions } from './sessions'

/** The paths under which the sign-in client looks for its service. */
export const ACCOUNT_PATHS = ['/identitytoolkit.googleapis.com/', '/securetoken.googleapis.com/'] as const

export const PROJECT_ID = 'zerquill-local'
const MOST_BYTES = 64 * 1024
const MOST_FAILURES = 10
const FAILURE_WINDOW_MS = 5 * 60_000

function createGuard(now: () => number): Context['guard'] {
  const failures = new Map<string, number[]>()
  const recent = (email: string) =>
    (failures.get(email) ?? []).filter((time) => now() - time < FAILURE_WINDOW_MS)
  return {
    check(email) {
      if (recent(email).length >= MOST_FAILURES) throw new ProtocolError('TOO_MANY_ATTEMPTS_TRY_LATER')
    },
    failed: (email) => void failures.set(email, [...recent(email), now()]),
    passed: (email) => void failures.delete(email),
  }
}

export async function readBody(request: IncomingMessage, most = MOST_BYTES): Promise<string> {
  let body = ''
  for await (const piece of request.setEncoding('utf8')) {
    body += piece
    if (body.length > most) throw new ProtocolError('REQUEST_TOO_LARGE', 413)
  }
  return body
}

interface AccountServiceOptions {
  storage: AccountStorage
  now?: () => number
  /** Signs the tokens; one for each run unless others have to know it. */
  secret?: Uint8Array
}

/** Accounts of this machine behind the protocol of the cloud's sign-in service. */
export function createAccountService({ storage, now = Date.now, secret }: AccountServiceOptions) {
  const sessions = createSessions(PROJECT_ID, now, secret)
  const guard = createGuard(now)
  let accounts: Promise<Account[]> | undefined
  let lastWrite: Promise<void> = Promise.resolve()

  const load = () => {
    accounts ??= storage.read().catch((error) => {
      accounts = undefined
      throw error
    })
    return accounts
  }

  /** Also after a refusal: it may have used up a try of a code. */
  const saveChanges = async (list: Account[], before: string) => {
    if (JSON.stringify(list) === before) return
    lastWrite = lastWrite.catch(() => {}).then(() => storage.write(list))
    await lastWrite.catch((error) => {
      // What did not reach the disk must not count until the next start only.
      accounts = undefined
      throw error
    })
  }

  const run = async (name: string, fields: Record<string, unknown>) => {
    const operation = Object.hasOwn(OPERATIONS, name) ? OPERATIONS[name] : undefined
    if (!operation) throw new ProtocolError('OPERATION_NOT_ALLOWED', 404)
    const list = await load()
    const before = JSON.stringify(list)
    try {
      return await operation(fields, { accounts: list, sessions, now, guard })
    } finally {
      await saveChanges(list, before)
    }
  }

  const refresh = async (refreshToken: string) => {
    const id = sessions.refreshed(refreshToken)
    const account = (await load()).find((entry) => entry.id === id)
    if (!account) throw new ProtocolError('TOKEN_EXPIRED')
    const idToken = sessions.idTokenFor(account)
    return {
      access_token: idToken,
      id_token: idToken,
      expires_in: '3600',
      token_type: 'Bearer',
      refresh_token: refreshToken,
      user_id: account.id,
      project_id: PROJECT_ID,
    }
  }

  return {
    async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
      const respond = (status: number, body: unknown) => {
        response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' })
        response.end(JSON.stringify(body))
      }
      try {
        if (request.method !== 'POST') throw new ProtocolError('OPERATION_NOT_ALLOWED', 404)
        const name = url.pathname.split('/').at(-1)!
        const body = await readBody(request)
        const isRefresh = url.pathname.endsWith('/securetoken.googleapis.com/v1/token')
        respond(
          200,
          isRefresh
            ? await refresh(new URLSearchParams(body).get('refresh_token') ?? '')
            : await run(name, JSON.parse(body || '{}')),
        )
      } catch (error) {
        const isRefusal = error instanceof ProtocolError
        if (!isRefusal) console.error('[Accounts]', error instanceof Error ? error.message : error)
        const code = isRefusal ? error.status : 500
        respond(code, { error: { code, message: isRefusal ? error.message : 'INTERNAL_ERROR' } })
      }
    },
  }
}
