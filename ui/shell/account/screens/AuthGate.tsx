/*
 * Stands between the application and its content: children appear only with a signed-in user,
 * otherwise one of four account screens. Which one, for which address and with what news is a
 * single state that the screens change through callbacks. Login leads to the other three, and they
 * lead back to it. Signing in itself shows here through `useAuth`, not through that state.
 */
import { type ReactNode, useState } from 'react'
import { AppFrame, LoadingScreen } from '@/ui/shell/frame'
import { accountHome } from '../cloud'
import { useAuth } from '../context'
import { shownCode } from '../localCodes'
import { authService } from '../service'
import { ConfirmEmailDialog } from './ConfirmEmailDialog'
import { ForgotPasswordDialog } from './ForgotPasswordDialog'
import { LoginDialog } from './LoginDialog'
import { RegisterDialog } from './RegisterDialog'
import { VerifyEmailDialog } from './VerifyEmailDialog'

/**
 * Chosen once at load: cloud accounts confirm by a link, the others by a code.
 */
const Verification = accountHome === 'cloud' ? ConfirmEmailDialog : VerifyEmailDialog

type Screen = 'login' | 'register' | 'forgot' | 'verify'

/** What a screen is opened with: an address, and what was done for it. */
const opened = (screen: Screen, email = '', news = '') => ({ screen, email, news })

/** Shows its children once somebody is signed in, and the way there until then. */
export function AuthGate({ children }: { children: ReactNode }) {
  const auth = useAuth()
  // Lives on while the children are shown, as the gate stays mounted. The next sign-out therefore
  // returns to whatever was set last.
  const [{ screen, email: knownEmail, news }, show] = useState(() => opened('login'))
  if (!auth)
    return (
      <AppFrame>
        <div className="grid flex-1 place-items-center">Loading…</div>
      </AppFrame>
    )
  // Must come before the check for a user, or the login would flash up at a start where somebody
  // is still signed in.
  if (auth.loading) return <LoadingScreen />
  if (auth.isAuthenticated) return children

  // `opened` fills what is left out with '', so old news vanishes with the next change of screen.
  const toLogin = (email?: string, news?: string) => show(opened('login', email, news))
  const toVerify = (email: string) => show(opened('verify', email))
  // Functions, so that only the current screen's element is built.
  const screens: Record<Screen, () => ReactNode> = {
    login: () => (
      <LoginDialog
        required
        knownEmail={knownEmail}
        news={news}
        onSuccess={() => {
          // Whoever signs out later starts afresh.
          toLogin()
          // Sets the user in the context, and that is what makes the gate show its children.
          void auth.checkAuth()
        }}
        onRegister={(email) => show(opened('register', email))}
        onForgotPassword={(email) => show(opened('forgot', email))}
        onNeedsVerification={async (email) => {
          // The code of an earlier start can no longer be shown. The next screen offers another try.
          if (!shownCode('VERIFY_EMAIL', email)) await authService.resendVerification(email).catch(() => {})
          toVerify(email)
        }}
      />
    ),
    register: () => (
      <RegisterDialog knownEmail={knownEmail} onLogin={toLogin} onNeedsVerification={toVerify} />
    ),
    forgot: () => (
      <ForgotPasswordDialog
        knownEmail={knownEmail}
        onLogin={toLogin}
        onChanged={(email) => toLogin(email, 'Your password is changed.')}
      />
    ),
    verify: () => (
      <Verification
        email={knownEmail}
        onSuccess={() => toLogin(knownEmail, 'Your email address is confirmed.')}
        onBack={() => toLogin(knownEmail)}
      />
    ),
  }
  return (
    <AppFrame right={<span className="text-xs font-medium text-muted">Zerquill &amp; Works Studio</span>}>
      <div className="relative flex-1">{screens[screen]()}</div>
    </AppFrame>
  )
}
