/*
 * Records in the session when YouTube answers a download with a bot check or a rate limit, so that
 * refusalFor finds it under the lower-cased source name and askSource, which reads blocked,
 * returns nothing for that name.
 */
import { messageOf } from '@/common/basics'
import type { ClipCandidate } from '../types'
import type { SearchSession } from './session'

const REFUSED = /sign in to confirm|not a bot|HTTP Error 429|too many requests|rate[ -]?limited/i
const LONGEST_REASON = 160

const keyOf = ({ source }: Pick<ClipCandidate, 'source'>) => source.toLowerCase()

export const refusalFor = (session: SearchSession | undefined, candidate: ClipCandidate) =>
  session?.refused.get(keyOf(candidate))

/** Notes that the video site gives nothing any more; false for all other failures. */
export function noteRefusal(
  session: SearchSession | undefined,
  candidate: ClipCandidate,
  error: unknown,
): boolean {
  const message = messageOf(error)
  if (!session || candidate.source !== 'YouTube' || !REFUSED.test(message)) return false
  const key = keyOf(candidate)
  const before = session.refused.get(key)
  // The first message, cut to 160 characters, stays the reason. Repeats only raise the count, and
  // as before is set by then, the warning appears once per session.
  const reason = before?.reason || message.slice(0, LONGEST_REASON)
  session.refused.set(key, { source: candidate.source, reason, count: (before?.count ?? 0) + 1 })
  session.blocked.add(key)
  if (!before)
    console.warn(
      `[webClipSearch] ${candidate.source} verweigert Downloads: ${reason} — in diesem Lauf nicht mehr gefragt`,
    )
  return true
}
