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

const Verification = accountHome === 'cloud' ? ConfirmEmailDialog : VerifyEmailDialog

type Screen = 'login' | 'register' | 'forgot' | 'verify'

/** Shows its children once somebody is signed in, and the way there until then. */
export function AuthGate({ children }: { children: ReactNode }) {
  const auth = useAuth()
  const [screen, setScreen] = useState<Screen>('login')
  const [waitingEmail, setWaitingEmail] = useState('')
  const [news, setNews] = useState('')
  if (!auth)
    return (
      <AppFrame>
        <div className="grid flex-1 place-items-center">Loading…</div>
      </AppFrame>
    )
  if (auth.loading) return <LoadingScreen />
  if (auth.isAuthenticated) return children

  const toLogin = () => {
    setWaitingEmail('')
    setNews('')
    setScreen('login')
  }
  const toLoginWith = (email: string, what: string) => {
    setWaitingEmail(email)
    setNews(what)
    setScreen('login')
  }
  const toVerify = (email: string) => {
    setWaitingEmail(email)
    setScreen('verify')
  }
  const screens: Record<Screen, () => ReactNode> = {
    login: () => (
      <LoginDialog
        required
        knownEmail={waitingEmail}
        news={news}
        onSuccess={() => {
          // Whoever signs out later starts afresh.
          toLogin()
          void auth.checkAuth()
        }}
        onRegister={() => setScreen('register')}
        onForgotPassword={() => setScreen('forgot')}
        onNeedsVerification={async (email) => {
          // The code of an earlier start can no longer be shown. The next screen offers another try.
          if (!shownCode('VERIFY_EMAIL', email)) await authService.resendVerification(email).catch(() => {})
          toVerify(email)
        }}
      />
    ),
    register: () => <RegisterDialog onClose={toLogin} onLogin={toLogin} onNeedsVerification={toVerify} />,
    forgot: () => (
      <ForgotPasswordDialog
        onClose={toLogin}
        onLogin={toLogin}
        onChanged={(email) => toLoginWith(email, 'Your password is changed.')}
      />
    ),
    verify: () => (
      <Verification
        email={waitingEmail}
        onSuccess={() => toLoginWith(waitingEmail, 'Your email address is confirmed.')}
        onBack={toLogin}
      />
    ),
  }
  return (
    <AppFrame right={<span className="text-xs font-medium text-muted">Zerquill &amp; Works Studio</span>}>
      <div className="relative flex-1">{screens[screen]()}</div>
    </AppFrame>
  )
}
