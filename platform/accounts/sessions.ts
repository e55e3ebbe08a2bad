import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { type Account, ProtocolError } from './records'

const TOKEN_SECONDS = 3600

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')

/** Signs people in for this run of the application: with it end all its tokens. */
export function createSessions(projectId: string, now: () => number, secret: Uint8Array = randomBytes(32)) {
  const refreshTokens = new Map<string, string>()
  const sign = (text: string) => createHmac('sha256', secret).update(text).digest('base64url')

  const idTokenFor = (account: Account) => {
    const issuedAt = Math.floor(now() / 1000)
    const claims = {
      iss: `https://securetoken.google.com/${projectId}`,
      aud: projectId,
      auth_time: issuedAt,
      // Clients take a new session only when its token differs.
      jti: randomBytes(9).toString('base64url'),
      user_id: account.id,
      sub: account.id,
      iat: issuedAt,
      exp: issuedAt + TOKEN_SECONDS,
      email: account.email,
      email_verified: account.isVerified,
      name: account.displayName,
      firebase: { identities: { email: [account.email] }, sign_in_provider: 'password' },
    }
    const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
    return `${text}.${sign(text)}`
  }

  return {
    open(account: Account) {
      const refreshToken = randomBytes(32).toString('base64url')
      refreshTokens.set(refreshToken, account.id)
      return { idToken: idTokenFor(account), refreshToken, expiresIn: String(TOKEN_SECONDS) }
    },
    idTokenFor,
    refreshed: (refreshToken: string): string | undefined => refreshTokens.get(refreshToken),
    accountId(idToken: unknown): string {
      const [head = '', claims = '', signature = ''] = String(idToken ?? '').split('.')
      const expected = Buffer.from(sign(`${head}.${claims}`))
      const given = Buffer.from(signature)
      if (given.length !== expected.length || !timingSafeEqual(given, expected))
        throw new ProtocolError('INVALID_ID_TOKEN')
      const { sub, exp } = JSON.parse(Buffer.from(claims, 'base64url').toString())
      if (exp * 1000 <= now()) throw new ProtocolError('TOKEN_EXPIRED')
      return sub
    },
    close(accountId: string) {
      for (const [token, id] of refreshTokens) if (id === accountId) refreshTokens.delete(token)
    },
  }
}

export type Sessions = ReturnType<typeof createSessions>
