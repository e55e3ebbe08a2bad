/*
 * Signs a person in by address and password or, where it is offered, through Google. Each way runs
 * in a task of its own, so errors and busy states stay apart, while the screen shows them in one
 * error line. A password sign-in hands the user to onSuccess and then closes the dialog; a refusal
 * for an unconfirmed address offers the way to the verification instead. The links to the other
 * screens take the typed address along, and knownEmail and news bring back what was done there.
 */
import { type FormEvent, useState } from 'react'
import { platformBridge } from '@/ui/shell/bridge'
import { Button, DialogFooter, Icon, PlainButton, useTask } from '@/ui/shell/kit'
import { accountHome } from '../cloud'
import type { AuthError } from '../errors'
import { hasGoogleSignIn } from '../google'
import { authService } from '../service'
import type { AuthUser } from '../user'
import { GoogleMark } from './GoogleMark'
import { AccountScreen, EMAIL_FIELD, ErrorLine, Field, Hint, LinkButton } from './parts'

interface LoginDialogProps {
  /**
   * May be missing; a sign-in then ends with onSuccess alone.
   */
  onClose?: () => void
  onSuccess: (user: AuthUser) => void
  onRegister: (email: string) => void
  onForgotPassword: (email: string) => void
  /** For an account whose address has not been confirmed yet. */
  onNeedsVerification?: (email: string) => void
  /** Nobody gets past it without signing in. */
  required?: boolean
  /** An address that comes from another screen, and what was done for it there. */
  knownEmail?: string
  /**
   * Shown only while the field still holds knownEmail and no password sign-in has failed, because
   * the news is about that address and no other.
   */
  news?: string
}

export function LoginDialog(props: LoginDialogProps) {
  const {
    onClose,
    onSuccess,
    onRegister,
    onForgotPassword,
    onNeedsVerification,
    required = false,
    knownEmail = '',
    news,
  } = props
  // The prop gives just the first value; a later change of it doesn't reach the field. When it
  // isn't empty, the password field takes the focus instead of this one.
  const [email, setEmail] = useState(knownEmail)
  const [password, setPassword] = useState('')
  const [unconfirmed, setUnconfirmed] = useState(false)
  const signIn = useTask(({ message }) => message || 'Login failed. Please try again.')
  const google = useTask(({ message }) => message || 'Google login failed. Please try again.')
  // While one way of signing in is running, the other can't be started.
  const busy = signIn.busy || google.busy

  // Both tasks feed the same error line, so a new attempt or an edit has to wipe the failures of
  // both.
  const clear = () => {
    signIn.setError('')
    google.setError('')
    // The link to the verification belongs to the address that was refused; left standing, it
    // would carry a newly typed one.
    setUnconfirmed(false)
  }
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    if (busy) return
    // Enter behind the address leads on to the password.
    const empty = event.currentTarget.querySelector<HTMLElement>('input:placeholder-shown')
    // An input matches :placeholder-shown while it is empty, and the first match in document order
    // wins: with both fields empty the address gets the focus, with just the password missing the
    // password does. The form is noValidate, so the browser doesn't check required fields and this
    // line keeps empty ones from being sent. It works only for inputs that have a placeholder.
    if (empty) return empty.focus()
    clear()
    void signIn.run(async () => {
      try {
        onSuccess((await authService.login(email, password)).user)
        onClose?.()
      } catch (error) {
        // The task's own callback sees the error just to choose a text, so the code is examined
        // here. The error is then thrown on, or the task would take the attempt for a success.
        setUnconfirmed((error as AuthError).code === 'EMAIL_NOT_VERIFIED')
        throw error
      }
    })
  }
  const continueWithGoogle = () => {
    clear()
    if (!platformBridge.env.isDesktop) {
      // This call returns nothing to wait for, so onSuccess, onClose and the google task play no
      // part in this branch. A completed sign-in reaches whoever listens through
      // authService.onAuthChange.
      authService.loginWithGoogleWeb()
      return
    }
    void google.run(async () => {
      onSuccess((await authService.loginWithGoogleDesktop()).user)
      onClose?.()
    })
  }

  return (
    <AccountScreen
      title="Sign in"
      icon="login"
      dismissible={!required}
      busy={busy}
      onClose={onClose}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" onClick={() => onRegister(email)}>
            Create account
          </Button>
          <Button size="md" type="submit" form="login-form" loading={signIn.busy} disabled={google.busy}>
            {signIn.busy ? 'Signing in…' : 'Sign In'}
          </Button>
        </DialogFooter>
      }
    >
      <form id="login-form" className="flex flex-col gap-4" noValidate onSubmit={submit}>
        <ErrorLine>{signIn.error || google.error}</ErrorLine>
        {news && email === knownEmail && !signIn.error && <Hint>{news} Sign in to continue.</Hint>}
        {unconfirmed && onNeedsVerification && (
          <LinkButton onClick={() => onNeedsVerification(email)}>
            {accountHome === 'cloud' ? 'Confirm this address' : 'Enter verification code'}
          </LinkButton>
        )}
        <Field
          {...EMAIL_FIELD}
          id="login-email"
          autoFocus={!knownEmail}
          disabled={signIn.busy}
          value={email}
          onChange={(event) => {
            setEmail(event.target.value)
            clear()
          }}
        />
        <Field
          id="login-password"
          label="Password"
          type="password"
          autoComplete="current-password"
          placeholder="••••••••"
          autoFocus={Boolean(knownEmail)}
          disabled={signIn.busy}
          value={password}
          onChange={(event) => {
            setPassword(event.target.value)
            clear()
          }}
        />
      </form>
      <div className="-mt-1 flex justify-end">
        <LinkButton onClick={() => onForgotPassword(email)}>Forgot password?</LinkButton>
      </div>
      {hasGoogleSignIn && (
        <>
          <div className="flex items-center gap-3 text-xs text-muted before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
            or
          </div>
          <PlainButton
            disabled={busy}
            onClick={continueWithGoogle}
            className="flex h-11 w-full items-center justify-center gap-2.5 rounded-full bg-text/8 text-[13px] font-semibold not-disabled:hover:bg-text/12 disabled:opacity-50"
          >
            {google.busy ? <Icon name="progress_activity" className="animate-spin" /> : <GoogleMark />}
            {google.busy ? 'Connecting…' : 'Continue with Google'}
          </PlainButton>
        </>
      )}
    </AccountScreen>
  )
}
