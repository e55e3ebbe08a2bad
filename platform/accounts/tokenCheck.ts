import { attempt } from '@/common/basics'
import { PROJECT_ID } from './service'
import { createSessions } from './sessions'

const ANSWER_MS = 5000
/** As long as a token of the cloud lives at most. */
const KNOWN_MS = 60 * 60_000
const MOST_KNOWN = 100

interface TokenCheckOptions {
  /** What the accounts of this computer sign their tokens with. */
  secret?: Uint8Array
  /** The sign-in service of a cloud project, with its web key. */
  cloud?: { address: string; apiKey: string }
  now?: () => number
}

/** Tells whether a token belongs to somebody who is signed in, here or in the cloud. */
export function createTokenCheck({ secret, cloud, now = Date.now }: TokenCheckOptions) {
  const sessions = secret && createSessions(PROJECT_ID, now, secret)
  const known = new Map<string, number>()

  const isLocal = (token: string) => attempt(() => Boolean(sessions?.accountId(token)), false)

  const isOfCloud = async (token: string) => {
    if (!cloud) return false
    const since = known.get(token)
    if (since !== undefined && now() - since < KNOWN_MS) return true
    const address = `${cloud.address}/v1/accounts:lookup?key=${encodeURIComponent(cloud.apiKey)}`
    const answer = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ idToken: token }),
      signal: AbortSignal.timeout(ANSWER_MS),
    }).catch(() => null)
    await answer?.body?.cancel()
    if (!answer?.ok) return false
    if (known.size >= MOST_KNOWN) known.clear()
    known.set(token, now())
    return true
  }

  return async (token: string): Promise<boolean> => isLocal(token) || isOfCloud(token)
}
