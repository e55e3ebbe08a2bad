import { attempt, messageOf } from '@/common/basics'
import { world } from '@/making/world'

export const SHORT_MS = 15_000
export const LONG_MS = 120_000

/** How a refusing server's answer is quoted. */
export const refusalText = async (response: Response) => (await response.text().catch(() => '')).slice(0, 300)

export async function sendEditList(path: string, body: object, signal: AbortSignal) {
  const address = (await world.account.address()) + path
  const token = world.account.token()
  signal.throwIfAborted()
  return fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
    credentials: 'include',
    body: JSON.stringify(body),
    signal,
  })
}

/** Asks the service; without an answer gives null and tells why. */
export async function postEditList<Answer>(
  path: string,
  body: object,
  within: number,
  onError?: (reason: string) => void,
): Promise<Answer | null> {
  const fail = (reason: string) => {
    console.warn(`[edlClient] ${path} failed: ${reason}`)
    // The caller's own listener must not turn a missing check into a failure.
    attempt(() => onError?.(reason))
    return null
  }
  if (!world.account.token()) return fail('not signed in')
  const signal = AbortSignal.timeout(within)
  try {
    const response = await sendEditList(path, body, signal)
    if (!response.ok) return fail(`HTTP ${response.status} ${await refusalText(response)}`.trim())
    return (await response.json()) as Answer
  } catch (error) {
    return fail(signal.aborted ? `no answer within ${Math.round(within / 1000)} s` : messageOf(error))
  }
}
