/*
 * Holds who is signed in and hands that, with the actions on the account, to the screens through a
 * React context. `AuthProvider` owns the state and passes its setters to `createActions`; the
 * actions call `authService` and write the outcome back. Changes also arrive from `onAuthChange`,
 * without any action here. A signed-in user brings the media keys of the app config with them, and
 * leaving clears those keys again. Where `jobRunnerUser` is set, it takes the place of whatever
 * user is reported.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { mayFail } from '@/common/basics'
import { clearServerApiKeys, setServerApiKeys } from '@/making/world/proxy'
import { mayLeave } from '@/ui/shell/leaving'
import { globalToast } from '@/ui/shell/toast'
import { authService } from './service'
import { type AuthUser, jobRunnerUser } from './user'

async function loadAppConfig() {
  await mayFail('[Auth] Failed to load app config:', async () => {
    const config = await authService.getAppConfig()
    // Without media keys in the answer, the ones set before stay in place.
    if (!config?.stockMedia) return
    setServerApiKeys(config.stockMedia)
    console.log('[Auth] Stock media keys loaded from server')
  })
}

type SetState = {
  setUser: (user: AuthUser | null) => void
  setLoading: (loading: boolean) => void
  setError: (error: string | null) => void
}

/** What screens can do with the account; failures reach `error` and the caller. */
function createActions({ setUser: set, setLoading, setError }: SetState) {
  // `jobRunnerUser` wins over null too, so signing out or a failed check leaves a job runner
  // signed in.
  const setUser = (user: AuthUser | null) => set(jobRunnerUser ?? user)
  // Stores the message for the screens and throws again, so the caller can still tell failure from
  // success.
  const showing = async <Result,>(work: Promise<Result>): Promise<Result> => {
    try {
      return await work
    } catch (error) {
      setError((error as Error).message)
      throw error
    }
  }
  // Resolves only after `loadAppConfig` is through, so the caller goes on when the attempt to load
  // the keys is over. A result without a user is handed back and changes nothing here.
  const enter = async <Result extends { user: AuthUser | null }>(work: Promise<Result>) => {
    const result = await showing(work)
    if (result.user) {
      setUser(result.user)
      await loadAppConfig()
    }
    return result
  }
  /** With the user goes the open project, which may hold work that could not be saved. */
  const leaveAfter = async (work: () => Promise<void>) => {
    // A refusal ends the action quietly: `work` never starts, and the promise still resolves. If
    // `work` throws, the lines after it are skipped and the user stays signed in.
    if (!(await mayLeave())) return
    await work()
    setUser(null)
    clearServerApiKeys()
  }
  return {
    login(email: string, password: string) {
      setError(null)
      return enter(authService.login(email, password))
    },
    register(email: string, password: string, displayName: string) {
      setError(null)
      // Goes through `showing` and not `enter`: registering alone signs nobody in.
      return showing(authService.register(email, password, displayName))
    },
    async logout() {
      // The failure is swallowed inside `work`, so the user and the keys are cleared here even if
      // the service can't be reached.
      await leaveAfter(() => authService.logout().catch(() => {}))
      setError(null)
    },
    loginWithGoogleWeb: () => authService.loginWithGoogleWeb(),
    loginWithGoogleDesktop: () => enter(authService.loginWithGoogleDesktop()),
    handleOAuthCallback: (parameters?: unknown) => enter(authService.handleOAuthCallback(parameters)),
    // A failed check counts as signed out and is only logged. `finally` ends the loading state in
    // either case, or the screens would wait forever.
    async checkAuth() {
      try {
        const user = await authService.getCurrentUser()
        setUser(user)
        if (user) await loadAppConfig()
      } catch (error) {
        console.error('[Auth] Check auth failed:', error)
        setUser(null)
      } finally {
        setLoading(false)
      }
    },
    clearError: () => setError(null),
    changePassword: (current: string, next: string) =>
      leaveAfter(async () => {
        await authService.changePassword(current, next)
        globalToast.success('Dein Passwort ist geändert. Melde dich damit neu an.')
      }),
    async updateProfile(changes: { displayName?: string }) {
      const answer = await authService.updateProfile(changes)
      if (answer.user) setUser(answer.user)
      return answer
    },
    listSessions: () => authService.listSessions(),
    logoutAllDevices: (password: string) => leaveAfter(() => authService.logoutAllDevices(password)),
    deleteAccount: (password: string) => leaveAfter(() => authService.deleteAccount(password)),
    resendVerification: (email: string) => authService.resendVerification(email),
  }
}

interface AuthContextValue extends ReturnType<typeof createActions> {
  user: AuthUser | null
  /** Until the first sign-in state is known. */
  loading: boolean
  error: string | null
  isAuthenticated: boolean
}

const AuthContext = createContext<AuthContextValue | null>(null)

/** None outside of an `AuthProvider`. */
export const useAuth = (): AuthContextValue | null => useContext(AuthContext)

export function AuthProvider({ children }: { children: ReactNode }) {
  const [user, setUser] = useState<AuthUser | null>(jobRunnerUser)
  // A job runner is known from the start, so there is nothing to wait for.
  const [loading, setLoading] = useState(jobRunnerUser === null)
  const [error, setError] = useState<string | null>(null)
  // The initializer runs once, so the actions keep their identity across renders; they may hold on
  // to the setters because React never changes those.
  const [actions] = useState(() => createActions({ setUser, setLoading, setError }))

  useEffect(() => {
    authService.initialize()
    // What `onAuthChange` returns is the effect's cleanup and ends the subscription on unmount.
    return authService.onAuthChange((reported) => {
      setUser(jobRunnerUser ?? reported)
      setLoading(false)
      if (reported) void loadAppConfig()
    })
  }, [])

  // Keeps the same object until a listed value changes; otherwise each render of the provider
  // would redraw all users of the context.
  const value = useMemo(
    () => ({ ...actions, user, loading, error, isAuthenticated: user !== null }),
    [actions, user, loading, error],
  )
  return <AuthContext value={value}>{children}</AuthContext>
}
