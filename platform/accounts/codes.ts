/*
 * Issues and redeems the six-digit codes that confirm an address or allow a new password. An
 * account holds one hashed code for each purpose, while `sentAt` is shared, so the limits count
 * both purposes together. Both functions change the account in place and leave storing it to the
 * caller.
 */
import { randomInt } from 'node:crypto'
import { hashSecret, matchesSecret } from './hashing'
import { type Account, type CodePurpose, ProtocolError } from './records'

const VALID_MS = 10 * 60_000
const TRIES = 5
const BETWEEN_MS = 60_000
const DAY_MS = 24 * 60 * 60_000
const MOST_A_DAY = 10

/** Makes a new code in place of the former one and answers it: nobody can read it afterwards. */
export async function issueCode(account: Account, purpose: CodePurpose, now: number): Promise<string> {
  // Forgets what was sent a day or more ago, so the limit slides with the time and the list stays
  // short.
  account.sentAt = account.sentAt.filter((time) => now - time < DAY_MS)
  const last = account.sentAt.at(-1)
  if (last !== undefined && now - last < BETWEEN_MS)
    throw new ProtocolError('RESEND_TOO_SOON : Please wait a minute before you request another code.')
  if (account.sentAt.length >= MOST_A_DAY)
    throw new ProtocolError('RESEND_LIMIT : Daily resend limit reached. Please try again tomorrow.', 429)
  // Noted before the wait for the hash, so a second request in the meantime already meets the
  // limit.
  account.sentAt.push(now)
  // The upper bound is excluded: 0 to 999999, and 42 becomes '000042'.
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  account.codes[purpose] = { ...(await hashSecret(code)), expiresAt: now + VALID_MS, triesLeft: TRIES }
  return code
}

/** Uses a code up, or tells why it does not count. */
export async function redeemCode(
  account: Account | undefined,
  purpose: CodePurpose,
  code: string,
  now: number,
) {
  const issued = account?.codes[purpose]
  // The only wait comes before the checks. From there to `usedAt` nothing can come between, so two
  // requests at once can't both use the code.
  const isRight = await matchesSecret(code, issued)
  if (!issued) throw new ProtocolError('INVALID_OOB_CODE')
  if (issued.usedAt !== undefined) throw new ProtocolError(isRight ? 'CODE_USED' : 'INVALID_OOB_CODE')
  if (issued.triesLeft <= 0) throw new ProtocolError('MAX_ATTEMPTS')
  if (now >= issued.expiresAt) throw new ProtocolError('EXPIRED_OOB_CODE')
  // Right or wrong, a try is spent. The fifth wrong one goes from 1 to 0 and answers MAX_ATTEMPTS;
  // a right one may still be the last.
  issued.triesLeft--
  if (!isRight) throw new ProtocolError(issued.triesLeft > 0 ? 'INVALID_OOB_CODE' : 'MAX_ATTEMPTS')
  issued.usedAt = now
}
