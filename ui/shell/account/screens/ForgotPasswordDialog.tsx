/*
 * Leads a person through resetting a forgotten password in one dialog with three views. It first
 * asks for the address and has the service start the reset. Once that succeeds, the view depends
 * on whether shownCode finds a code for the address: with one, the form for a new password appears
 * right here and its success goes out through onChanged; without one, a note points to the mail.
 * Leaving goes through onLogin, which takes the typed address back to the sign-in.
 */
import { type FormEvent, useState } from 'react'
import { Button, DialogFooter, Icon, useTask } from '@/ui/shell/kit'
import { shownCode } from '../localCodes'
import { authService } from '../service'
import { AccountScreen, EMAIL_FIELD, ErrorLine, Field, Hint } from './parts'
import { passwordFault } from './registration'

interface NewPasswordFormProps {
  email: string
  code: string
  onDone: () => void
}

/** Stands in for the link in an e-mail where the accounts of this machine have no mail server. */
function NewPasswordForm({ email, code, onDone }: NewPasswordFormProps) {
  const [password, setPassword] = useState('')
  const task = useTask(({ message }) => message || 'The password could not be changed. Please try again.')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // The rule is checked before the service is called, so "abcdefgh" is refused at once: it is
    // long enough but has neither an uppercase letter nor a digit.
    const fault = passwordFault(password)
    if (fault) task.setError(fault)
    else
      void task.run(async () => {
        // onDone runs after the reset has resolved; a rejection skips it, and the form stays with
        // its error for another try.
        await authService.resetPassword(code, password, email)
        onDone()
      })
  }
  return (
    <form className="flex flex-col gap-4" onSubmit={submit}>
      <Hint>This account is kept on this computer, so no email is needed. Choose a new password.</Hint>
      <ErrorLine>{task.error}</ErrorLine>
      <Field
        id="new-password"
        label="New Password"
        type="password"
        autoComplete="new-password"
        placeholder="At least 8 characters"
        autoFocus
        disabled={task.busy}
        value={password}
        onChange={(event) => {
          setPassword(event.target.value)
          // The old error described the text before this change, so it goes with the first edit.
          task.setError('')
        }}
      />
      <Button type="submit" size="md" loading={task.busy}>
        Set New Password
      </Button>
    </form>
  )
}

interface ForgotPasswordDialogProps {
  /** An address that was typed before. */
  knownEmail: string
  /**
   * Gets whatever the address field holds at that moment, even if nothing was sent.
   */
  onLogin: (email: string) => void
  /** A new password was chosen here. */
  onChanged: (email: string) => void
}

export function ForgotPasswordDialog({ knownEmail, onLogin, onChanged }: ForgotPasswordDialogProps) {
  const [email, setEmail] = useState(knownEmail)
  // Once this is true the address field is gone, so email stays the address for which the reset
  // was requested.
  const [sent, setSent] = useState(false)
  const task = useTask(({ message }) => message || 'Failed to send reset email. Please try again.')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Keeps a second submit from starting another request while one is running.
    if (task.busy) return
    void task.run(async () => {
      await authService.forgotPassword(email)
      // Reached only when the service has resolved; after a failure the address form stays, with
      // the error above the field.
      setSent(true)
    })
  }
  // Looked up while rendering and not kept in state: setSent brings the render in which a code
  // that was just requested can be found. Before that it is null, so a code from an earlier
  // request can't skip the address step.
  const code = sent ? shownCode('PASSWORD_RESET', email) : null

  return (
    <AccountScreen
      title="Reset Password"
      icon="lock_reset"
      busy={task.busy}
      onClose={() => onLogin(email)}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" disabled={task.busy} onClick={() => onLogin(email)}>
            Back to sign in
          </Button>
          {!sent && (
            <Button type="submit" form="forgot-form" loading={task.busy}>
              {task.busy ? 'Sending…' : 'Send Reset Link'}
            </Button>
          )}
        </DialogFooter>
      }
    >
      {!sent && (
        <form id="forgot-form" className="flex flex-col gap-4" noValidate onSubmit={submit}>
          <p className="text-[13px] text-muted">
            Enter your email address. We'll send you a link to reset your password.
          </p>
          <ErrorLine>{task.error}</ErrorLine>
          <Field
            {...EMAIL_FIELD}
            id="forgot-email"
            autoFocus
            disabled={task.busy}
            aria-invalid={Boolean(task.error)}
            value={email}
            onChange={(event) => {
              setEmail(event.target.value)
              // This also takes the invalid mark off the field, because aria-invalid is derived
              // from the same error.
              task.setError('')
            }}
          />
        </form>
      )}
      {code && <NewPasswordForm email={email} code={code} onDone={() => onChanged(email)} />}
      {sent && !code && (
        <div className="flex flex-col items-center gap-2 py-2 text-center">
          <div className="grid size-12 place-items-center rounded-xl bg-accent/12 text-accent">
            <Icon name="mark_email_read" size={24} />
          </div>
          <h3 className="text-sm font-semibold">Check your email</h3>
          <p className="text-[13px] text-muted">
            If an account exists with <span className="font-mono text-text">{email}</span>, a reset link is on
            its way.
          </p>
        </div>
      )}
    </AccountScreen>
  )
}
