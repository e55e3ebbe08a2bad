/*
 * Waits for the user to open the link from the email and asks the service on request whether that
 * has happened. Checking and sending again are two tasks with their own busy state and error, but
 * they share the buttons' lock and one error line. A confirmed address leaves through `onSuccess`.
 */
import { useState } from 'react'
import { Button, DialogFooter, useTask } from '@/ui/shell/kit'
import { authService } from '../service'
import { maskEmail } from './codeInput'
import { AccountScreen, ErrorLine, Hint } from './parts'
import type { VerifyEmailDialogProps } from './VerifyEmailDialog'

const NOT_YET = 'This address is not confirmed yet. Open the link in the email first.'

/** For accounts of the cloud, which mails a link instead of a code. */
export function ConfirmEmailDialog({ email, onSuccess, onBack }: VerifyEmailDialogProps) {
  const [isSentAgain, setSentAgain] = useState(false)
  const check = useTask(({ message }) => message || 'Could not check this address. Please try again.')
  const resend = useTask(({ message }) => message || 'Failed to send the email. Please try again.')
  // Either task locks all three buttons, so the two can't overlap and nobody goes back in the
  // middle of one.
  const isBusy = check.busy || resend.busy

  const confirm = async () => {
    // The line below shows one error for both tasks, so an old failure to send would otherwise
    // seem to belong to this check.
    resend.setError('')
    const isConfirmed = await check.run(async () => {
      // Thrown so that an address not yet confirmed is reported the same way as a check that
      // failed.
      if (!(await authService.isConfirmed(email))) throw new Error(NOT_YET)
    })
    if (isConfirmed) onSuccess()
  }
  const sendAgain = async () => {
    // `check.error` comes first in the error line and would hide a failure to send.
    check.setError('')
    // A failed repeat also takes back the hint that the email is on its way.
    setSentAgain(await resend.run(() => authService.resendVerification(email)))
  }
  return (
    <AccountScreen
      title="Verify Email"
      icon="mark_email_read"
      size="md-wide"
      dismissible={false}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" disabled={isBusy} onClick={onBack}>
            Back
          </Button>
          <Button variant="ghost" loading={resend.busy} disabled={isBusy} onClick={() => void sendAgain()}>
            Send email again
          </Button>
          <Button loading={check.busy} disabled={isBusy} onClick={() => void confirm()}>
            I have confirmed it
          </Button>
        </DialogFooter>
      }
    >
      <p className="text-center text-[13px] text-muted">
        Open the link in the email to <span className="font-mono text-text">{maskEmail(email)}</span>
      </p>
      <ErrorLine>{check.error || resend.error}</ErrorLine>
      <Hint>{isSentAgain ? 'The email is on its way again.' : 'Nothing there?'} Check the spam folder.</Hint>
    </AccountScreen>
  )
}
