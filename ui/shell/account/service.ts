/*
 * Stands between the program and its two sign-in partners, Firebase and the backend's HTTP
 * interface. accountHome decides whether codes come from this machine or mails from the cloud.
 * Work that could hang on the cloud goes through mapped, which ends the wait and turns failures
 * into AuthError. The single instance keeps the access token for request headers, and the user
 * last refused for an unconfirmed address, whom resending and isConfirmed need after the sign-out.
 * initialize has to run once for the token to follow Firebase's own renewals.
 */
import {
  type Auth,
  applyActionCode,
  confirmPasswordReset,
  createUserWithEmailAndPassword,
  deleteUser,
  EmailAuthProvider,
  onAuthStateChanged,
  onIdTokenChanged,
  reauthenticateWithCredential,
  reload,
  sendEmailVerification,
  sendPasswordResetEmail,
  signInWithCredential,
  signInWithEmailAndPassword,
  signOut,
  type User,
  updatePassword,
  updateProfile,
} from 'firebase/auth'
import { mayFail } from '@/common/basics'
import type { StockKeys } from '@/making/world/proxy'
import { authApiBaseUrl, isAuthApiAnnounced } from './apiAddress'
import { accountHome, firebaseAuth, signInServer } from './cloud'
import { type AuthError, authError, mapAuthError } from './errors'
import { googleCredential } from './google'
import { actionCode, forgetShownCode, requestLocalCode } from './localCodes'
import { isReachable } from './reach'
import { type AuthUser, hasPassword, toAuthUser } from './user'

interface AppConfig {
  stockMedia?: StockKeys
}

const NOT_CONFIGURED =
  'Sign-in is unavailable: Firebase is not configured. Set VITE_FIREBASE_API_KEY in ".env" and build again.'

/**
 * Milliseconds for a backend request, unless the caller passes a signal of its own.
 */
const ANSWERS_WITHIN = 8000

/**
 * Only these make the service forget a shown code after a failed try; a NETWORK_ERROR, for
 * instance, leaves it on the screen.
 */
const SPENT_CODES: ReadonlySet<string> = new Set(['CODE_EXPIRED', 'CODE_USED', 'MAX_ATTEMPTS'])

/** Fails when the cloud's sign-in doesn't answer; its own client would wait half a minute. */
async function silence(): Promise<never> {
  const isThere = accountHome !== 'cloud' || (await isReachable([signInServer]))
  if (!isThere) throw authError('auth/network-request-failed', '')
  // A promise that never settles can't win the race in mapped, so with local accounts or a
  // reachable server the real work decides.
  return new Promise(() => {})
}

/**
 * Whichever settles first decides, so a slow but reachable cloud isn't cut off. The race doesn't
 * cancel the work; it merely stops waiting for it.
 */
const mapped = <Result>(work: Promise<Result>): Promise<Result> =>
  Promise.race([work, silence()]).catch((error) => {
    throw mapAuthError(error)
  })

/** A person with an unconfirmed address has an account but isn't in. */
const admitted = (user: User | null): User | null => (user?.emailVerified ? user : null)

class AuthService {
  /**
   * Kept here because getAuthHeader has to answer without waiting; null leaves the header out.
   */
  private accessToken: string | null = null
  /** Who was last refused for an unconfirmed address: signed out, but able to ask for another mail. */
  private unconfirmed: User | null = null
  private initialized = false
  private ready: Promise<AuthUser | null> | undefined

  /**
   * For calls that can't go on without Firebase. Others read firebaseAuth directly and treat its
   * absence as nobody being signed in.
   */
  private client(): Auth {
    if (!firebaseAuth) throw authError('FIREBASE_NOT_CONFIGURED', NOT_CONFIGURED)
    return firebaseAuth
  }

  private currentUser(): User {
    const user = firebaseAuth?.currentUser
    if (!user) throw authError('NOT_AUTHENTICATED', 'Not signed in')
    return user
  }

  private async keepToken(user: User | null, renew = false): Promise<string | null> {
    // A token that can't be fetched counts as none and not as an error, so it doesn't undo a
    // sign-in that has worked.
    this.accessToken = user ? await user.getIdToken(renew).catch(() => null) : null
    return this.accessToken
  }

  private async signedIn(user: User, renew = false) {
    const accessToken = (await this.keepToken(user, renew)) ?? ''
    return { success: true, user: toAuthUser(user), tokens: { accessToken } }
  }

  initialize(): void {
    // A repeated call adds no second listener. Without Firebase the flag stays false and nothing
    // is registered.
    if (this.initialized || !firebaseAuth) return
    this.initialized = true
    onIdTokenChanged(firebaseAuth, (user) => void this.keepToken(user))
  }

  /** The user of the first report: after a reload the one who was signed in. */
  whenReady(): Promise<AuthUser | null> {
    // The first call subscribes; later ones share its promise.
    this.ready ??= new Promise((resolve) => {
      const unsubscribe = this.onAuthChange((user) => {
        resolve(user)
        // Without Firebase the listener is called before onAuthChange returns, when unsubscribe
        // has no value yet. The microtask runs after the assignment.
        queueMicrotask(() => unsubscribe())
      })
    })
    return this.ready
  }

  onAuthChange(listener: (user: AuthUser | null) => void): () => void {
    if (!firebaseAuth) {
      listener(null)
      return () => {}
    }
    const report = async (reported: User | null) => {
      const user = admitted(reported)
      // The token is settled before the listener hears of the user, so the listener can send
      // requests at once. For an unconfirmed user it is dropped and the listener gets null.
      await this.keepToken(user)
      listener(user && toAuthUser(user))
    }
    return onAuthStateChanged(firebaseAuth, report, () => listener(null))
  }

  getAuthHeader(): Record<string, string> {
    return this.accessToken ? { Authorization: `Bearer ${this.accessToken}` } : {}
  }

  async request<Answer>(path: string, options: RequestInit = {}): Promise<Answer> {
    const user = firebaseAuth?.currentUser
    // Firebase hands out its cached token and renews it when it runs out; if that fails, the last
    // known one is tried.
    if (user) this.accessToken = await user.getIdToken().catch(() => this.accessToken)
    const base = await authApiBaseUrl()
    // Status 0 marks a failure without any HTTP answer.
    if (!base) throw authError('NETWORK_ERROR', 'Auth server not available', 0)
    const headers = { 'Content-Type': 'application/json', ...this.getAuthHeader(), ...options.headers }
    // The start waits for some of its answers.
    const signal = AbortSignal.timeout(ANSWERS_WITHIN)
    // options follows signal, so a caller's signal replaces the time limit, but it precedes
    // headers, which already contain the caller's.
    const response = await fetch(base + path, {
      signal,
      ...options,
      headers,
      credentials: 'include',
    }).catch(() => {
      console.warn('[AuthService] Server not reachable:', base)
      throw authError('NETWORK_ERROR', 'Auth server not available', 0)
    })
    // Read before the status is judged, because a refusal carries its code and message in the body
    // as well. A body that isn't JSON ends as INVALID_RESPONSE, even with a good status.
    const body = await response.json().catch(() => {
      throw authError('INVALID_RESPONSE', 'Invalid server response', response.status)
    })
    if (!response.ok)
      throw authError(body?.error?.code ?? '', body?.error?.message ?? 'Request failed', response.status)
    return body
  }

  async register(email: string, password: string, displayName?: string) {
    const auth = this.client()
    // One function for the whole chain, so that mapped covers each step. Firebase signs a new
    // account in at once, and the name and the mail need that user.
    const create = async () => {
      const { user } = await createUserWithEmailAndPassword(auth, email, password)
      try {
        if (displayName) await updateProfile(user, { displayName })
        if (accountHome === 'local') await requestLocalCode('VERIFY_EMAIL', email)
        else {
          // Stored before the mail is sent, so a failed sending can be repeated through
          // resendVerification.
          this.unconfirmed = user
          await sendEmailVerification(user)
        }
        return toAuthUser(user)
      } finally {
        // Runs after success and failure alike, since nobody may stay signed in with an
        // unconfirmed address. The result above is already built by then.
        await this.logout()
      }
    }
    const user = await mapped(create())
    return { success: true as const, user, message: 'Please check your email to verify your account.' }
  }

  async login(email: string, password: string) {
    const { user } = await mapped(signInWithEmailAndPassword(this.client(), email, password))
    // A confirmed sign-in also clears an earlier refusal, so that waiting doesn't pick a former
    // person.
    this.unconfirmed = user.emailVerified ? null : user
    if (!user.emailVerified) {
      // The password was right and Firebase has let the person in, so they must be signed out
      // before the refusal.
      await this.logout()
      throw authError('EMAIL_NOT_VERIFIED', 'Please verify your email address before logging in')
    }
    return this.signedIn(user)
  }

  async refresh() {
    // Comes first because currentUser throws when nobody is signed in, and the old token would
    // remain.
    if (!firebaseAuth?.currentUser) this.accessToken = null
    return this.signedIn(this.currentUser(), true)
  }

  async logout(): Promise<void> {
    // A failed sign-out is swallowed and the token dropped all the same, so a call from a finally
    // block doesn't hide the error that led there.
    if (firebaseAuth) await signOut(firebaseAuth).catch(() => {})
    this.accessToken = null
  }

  async getCurrentUser(): Promise<AuthUser | null> {
    const user = admitted(firebaseAuth?.currentUser ?? null)
    return user ? toAuthUser(user) : this.whenReady()
  }

  async forgotPassword(email: string): Promise<void> {
    // Asked for before the branch, so a missing configuration fails for local accounts too.
    const auth = this.client()
    if (accountHome === 'local') await requestLocalCode('PASSWORD_RESET', email)
    else await mapped(sendPasswordResetEmail(auth, email))
  }

  async resetPassword(code: string, newPassword: string, email = ''): Promise<void> {
    await mapped(confirmPasswordReset(this.client(), actionCode(code, email), newPassword))
    // Reached only after success; a refused password leaves the shown code for another try.
    forgetShownCode('PASSWORD_RESET', email)
  }

  async verifyEmail(code: string, email: string): Promise<void> {
    const auth = this.client()
    // The catch stands behind mapped, so the error already carries the service's own codes, the
    // ones that SPENT_CODES lists.
    await mapped(applyActionCode(auth, actionCode(code, email))).catch((error: AuthError) => {
      // No further try can make it count, so no screen offers it any more.
      if (SPENT_CODES.has(error.code)) forgetShownCode('VERIFY_EMAIL', email)
      throw error
    })
    forgetShownCode('VERIFY_EMAIL', email)
    // Confirming changes the account at the server but not the user object held here, so it is
    // loaded again. A failure is ignored because the confirmation already counts.
    if (auth.currentUser) await reload(auth.currentUser).catch(() => {})
  }

  async resendVerification(email: string): Promise<void> {
    if (accountHome === 'local') return requestLocalCode('VERIFY_EMAIL', email)
    await mapped(sendEmailVerification(this.waiting(email)))
  }

  private waiting(email: string): User {
    const user = this.unconfirmed ?? firebaseAuth?.currentUser
    if (user?.email?.toLowerCase() !== email.trim().toLowerCase())
      throw authError('NOT_AUTHENTICATED', 'Go back and sign in with your password first')
    return user
  }

  /** Whether the link in the cloud's mail has been opened. */
  async isConfirmed(email: string): Promise<boolean> {
    const user = this.waiting(email)
    // reload updates this same object, so emailVerified is current afterwards.
    await mapped(reload(user))
    return user.emailVerified
  }

  async loginWithGoogle() {
    const auth = this.client()
    const { user } = await mapped(
      googleCredential().then((credential) => signInWithCredential(auth, credential)),
    )
    return this.signedIn(user)
  }

  /** Its failure reaches the page's listener for failures that nobody handles. */
  loginWithGoogleWeb(): void {
    void this.loginWithGoogle()
  }

  loginWithGoogleDesktop() {
    return this.loginWithGoogle()
  }

  async handleOAuthCallback(_parameters?: unknown): Promise<{ success: boolean; user: AuthUser | null }> {
    const user = await this.getCurrentUser()
    return { success: user !== null, user }
  }

  completeGoogleOAuth(_code: string, _state: string) {
    return this.handleOAuthCallback()
  }

  async getAppConfig(): Promise<AppConfig | null> {
    // Accounts of this machine work without the backend.
    if (accountHome === 'local' && !(await isAuthApiAnnounced())) return null
    // A failed request gives null like the case above, so callers have one way to learn that there
    // are no settings.
    return mayFail('[AuthService] Failed to fetch app config:', () =>
      this.request<AppConfig>('/config/stock-media'),
    )
  }

  /**
   * Firebase refuses a new password or a deletion when the sign-in isn't recent, so the person
   * confirms it first. For an account without a password the argument is ignored and Google is
   * asked.
   */
  private async reauthenticate(password: string): Promise<User> {
    const user = this.currentUser()
    if (!user.email) throw authError('NOT_AUTHENTICATED', 'Not signed in')
    const credential = hasPassword(user)
      ? EmailAuthProvider.credential(user.email, password)
      : await mapped(googleCredential())
    await mapped(reauthenticateWithCredential(user, credential))
    return user
  }

  async changePassword(current: string, next: string): Promise<void> {
    // The inner await finishes first, so a wrong current password ends here and the new one is
    // never sent.
    await mapped(updatePassword(await this.reauthenticate(current), next))
  }

  async updateProfile(changes: { displayName?: string }): Promise<{ success: true; user: AuthUser }> {
    const user = this.currentUser()
    // The bare name is Firebase's function, not this method. A missing displayName keeps the
    // present one.
    await mapped(updateProfile(user, { displayName: changes.displayName ?? user.displayName }))
    await mapped(reload(user))
    return { success: true, user: toAuthUser(user) }
  }

  async listSessions(): Promise<{ sessions: never[] }> {
    return { sessions: [] }
  }

  /** A password that is set anew, though it is the same, ends the sign-in everywhere. */
  async logoutAllDevices(password: string): Promise<void> {
    await this.changePassword(password, password)
    // Not reached when the password is wrong; the person then stays signed in here.
    await this.logout()
  }

  /** Whoever has no password confirms it at Google. */
  async deleteAccount(password: string): Promise<void> {
    const user = this.currentUser()
    try {
      await this.reauthenticate(password)
      await mapped(deleteUser(user))
    } finally {
      // Dropped after a failure as well; while a user is still signed in, request fetches the
      // token again.
      this.accessToken = null
    }
  }

  /**
   * False for an unconfirmed user too, whom Firebase holds as current for a moment during
   * register.
   */
  isAuthenticated(): boolean {
    return admitted(firebaseAuth?.currentUser ?? null) !== null
  }

  getAccessToken(): string | null {
    return this.accessToken
  }
}

/**
 * The screens must share this one instance: the user whom login refuses is the one the
 * verification screen needs for another mail.
 */
export const authService = new AuthService()
