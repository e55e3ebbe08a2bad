import { accountHome } from './cloud'
import { authError } from './errors'

type CodePurpose = 'VERIFY_EMAIL' | 'PASSWORD_RESET'

/** Codes that no mail server could deliver; the screens show them. They live in this page only. */
const shown = new Map<string, string>()
const keyOf = (purpose: CodePurpose, email: string) => `${purpose} ${email.trim().toLowerCase()}`

export const shownCode = (purpose: CodePurpose, email: string): string | null =>
  shown.get(keyOf(purpose, email)) ?? null

export const forgetShownCode = (purpose: CodePurpose, email: string) =>
  void shown.delete(keyOf(purpose, email))

export async function requestLocalCode(purpose: CodePurpose, email: string): Promise<void> {
  const response = await fetch('/identitytoolkit.googleapis.com/v1/accounts:sendOobCode?key=local', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ requestType: purpose, email }),
  }).catch(() => null)
  if (!response) throw authError('NETWORK_ERROR', 'Could not reach the authentication service', 0)
  const answer = await response.json()
  if (response.ok) return void shown.set(keyOf(purpose, email), answer.oobCode)
  const [code, message] = String(answer.error?.message).split(' : ')
  // The one from a moment ago still counts.
  if (code === 'RESEND_TOO_SOON' && shownCode(purpose, email)) return
  // Whoever sits here may know it, and would wait for an email that nobody sends.
  if (code === 'EMAIL_NOT_FOUND')
    throw authError(code, 'There is no account with this address on this computer.', response.status)
  throw authError(code || 'AUTH_ERROR', message || 'Authentication failed', response.status)
}

/** As the accounts of this machine want it: six digits alone don't name their account. */
export const actionCode = (code: string, email: string): string =>
  accountHome === 'local' ? `${email.trim().toLowerCase()}/${code}` : code
