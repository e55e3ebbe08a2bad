/*
 * Brings failures of signing in into one shape, an `Error` with a code of our own and a text for
 * the user. `mapAuthError` translates what the sign-in client throws by way of `MESSAGES`; other
 * modules build their failures directly with `authError`.
 */
import { lookUp } from '@/common/basics'
/** A failure of the account service; `status` is that of the account API, 0 when nobody answered. */
export interface AuthError extends Error {
  code: string
  status?: number
}

/**
 * Compares with undefined because a status of 0 has a meaning and must be kept; without a status
 * the property is absent.
 */
export const authError = (code: string, message: string, status?: number): AuthError =>
  Object.assign(new Error(message), { code, ...(status !== undefined && { status }) })

/**
 * Shared by unknown users and wrong passwords, so the text doesn't tell which of the two it was.
 */
const WRONG_CREDENTIALS = ['INVALID_CREDENTIALS', 'Invalid email or password'] as const

/** By the sign-in client's code: our own code and what the user reads. */
const MESSAGES: Readonly<Record<string, readonly [code: string, message: string]>> = {
  'auth/invalid-credential': WRONG_CREDENTIALS,
  'auth/invalid-login-credentials': WRONG_CREDENTIALS,
  'auth/user-not-found': WRONG_CREDENTIALS,
  'auth/wrong-password': WRONG_CREDENTIALS,
  'auth/invalid-email': ['INVALID_EMAIL', 'That email address is not valid'],
  'auth/email-already-in-use': ['EMAIL_IN_USE', 'An account with that email already exists'],
  'auth/weak-password': ['WEAK_PASSWORD', 'Password must be at least 6 characters'],
  'auth/too-many-requests': ['RATE_LIMITED', 'Too many attempts. Try again in a few minutes.'],
  'auth/user-disabled': ['ACCOUNT_DISABLED', 'This account has been disabled'],
  'auth/network-request-failed': ['NETWORK_ERROR', 'Could not reach the authentication service'],
  'auth/requires-recent-login': ['REAUTH_REQUIRED', 'Please sign in again before making this change'],
  'auth/expired-action-code': ['CODE_EXPIRED', 'Code has expired. Please request a new code.'],
  'auth/code-used': ['CODE_USED', 'This code has already been used.'],
  'auth/max-attempts': ['MAX_ATTEMPTS', 'Too many failed attempts. Please request a new code.'],
  'auth/invalid-action-code': ['INVALID_CODE', 'Invalid verification code. Please check and try again.'],
}

export function mapAuthError(error: unknown): AuthError {
  // Destructuring null would throw, hence the empty object. A thrown null or plain string ends as
  // 'AUTH_ERROR' with 'Authentication failed'.
  const { code, message } = (error ?? {}) as { code?: string; message?: string }
  const known = lookUp(MESSAGES, code ?? '')
  if (known) return authError(known[0], known[1])
  // A code that the table lacks passes through with its own message; `||` replaces empty ones as
  // well.
  return authError(code || 'AUTH_ERROR', message || 'Authentication failed')
}
