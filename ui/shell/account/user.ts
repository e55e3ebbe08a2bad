import type { User } from 'firebase/auth'

export interface AuthUser {
  id: string
  email: string
  displayName: string
  isEmailVerified: boolean
}

export function toAuthUser({ uid, email, displayName, emailVerified }: User): AuthUser {
  return {
    id: uid,
    email: email ?? '',
    displayName: displayName || email?.split('@')[0] || 'User',
    isEmailVerified: emailVerified,
  }
}

/** The hidden copy that works for other devices needs no sign-in. */
export const jobRunnerUser: AuthUser | null = globalThis.desktopApi?.remote?.config?.jobRunner
  ? { id: 'job-runner', email: '', displayName: 'Job runner', isEmailVerified: true }
  : null
