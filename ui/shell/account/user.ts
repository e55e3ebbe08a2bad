import type { User } from 'firebase/auth'

export interface AuthUser {
  id: string
  email: string
  displayName: string
  isEmailVerified: boolean
  /** Who signs in with Google only has none. */
  hasPassword: boolean
}

export const hasPassword = ({ providerData }: Pick<User, 'providerData'>) =>
  providerData.some(({ providerId }) => providerId === 'password')

export function toAuthUser(user: User): AuthUser {
  const { uid, email, displayName, emailVerified } = user
  return {
    id: uid,
    email: email ?? '',
    displayName: displayName || email?.split('@')[0] || 'User',
    isEmailVerified: emailVerified,
    hasPassword: hasPassword(user),
  }
}

/** The hidden copy that works for other devices needs no sign-in. */
export const jobRunnerUser: AuthUser | null = globalThis.desktopApi?.remote?.config?.jobRunner
  ? { id: 'job-runner', email: '', displayName: 'Job runner', isEmailVerified: true, hasPassword: false }
  : null
