/*
 * Asks for the code that confirms an address and lets a person request another one. Filling the
 * last box submits at once, without a button; success goes to onSuccess, while a failure empties
 * the boxes for a new try. Verifying and resending are separate tasks that share one error line,
 * so starting one clears the error of the other. If shownCode finds a code for the address, the
 * dialog displays it.
 */
import { useEffect, useState } from 'react'
import { Button, DialogFooter, Spinner, useTask } from '@/ui/shell/kit'
import { accountHome } from '../cloud'
import { shownCode } from '../localCodes'
import { authService } from '../service'
import { CodeBoxes } from './CodeBoxes'
import { CODE_LENGTH, maskEmail } from './codeInput'
import { AccountScreen, ErrorLine, Hint } from './parts'

/**
 * One empty string for each box. The same array serves every fresh start, so it must not be
 * changed in place.
 */
const EMPTY = Array<string>(CODE_LENGTH).fill('')
const RESEND_SECONDS = 60

function useCountdown() {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    // Each value above 0 sets one timer, so 60 becomes 59 after a second and so on down to 0,
    // where it rests until a new value is set. The cleanup drops the pending timer on a change or
    // when the dialog goes, so two countdowns can't run side by side.
    if (seconds === 0) return
    const timer = setTimeout(() => setSeconds(seconds - 1), 1000)
    return () => clearTimeout(timer)
  }, [seconds])
  return [seconds, setSeconds] as const
}

export interface VerifyEmailDialogProps {
  email: string
  onSuccess: () => void
  onBack: () => void
}

export function VerifyEmailDialog({ email, onSuccess, onBack }: VerifyEmailDialogProps) {
  const [digits, setDigits] = useState(EMPTY)
  const [countdown, setCountdown] = useCountdown()
  const [tries, setTries] = useState(0)
  const verify = useTask(({ message }) => message || 'Invalid verification code. Please try again.')
  // Either sign is enough: a status of 429 without any message, or the phrase in the message under
  // another status.
  const resend = useTask(({ status, message }) =>
    status === 429 || message?.includes('Daily resend limit')
      ? 'Daily resend limit reached. Please try again tomorrow.'
      : message || 'Failed to resend code. Please try again.',
  )
  const startOver = () => {
    setDigits(EMPTY)
    // Emptying the digits alone would keep the mounted boxes; this number is their key, so raising
    // it replaces them.
    setTries((count) => count + 1)
  }

  const submit = async (code: string) => {
    if (verify.busy) return
    resend.setError('')
    // verifyEmail resolves to nothing, so the choice below rests on the result of run itself,
    // which tells success from failure.
    const verified = await verify.run(() => authService.verifyEmail(code, email))
    if (verified) onSuccess()
    else startOver()
  }
  const sendAgain = async () => {
    if (countdown > 0 || resend.busy) return
    verify.setError('')
    if (!(await resend.run(() => authService.resendVerification(email)))) return
    // The wait begins after a successful resend, so a failed one may be repeated at once.
    setCountdown(RESEND_SECONDS)
    // Digits typed so far were meant for the earlier code.
    startOver()
  }
  // Looked up on each render, so the render that follows a resend asks for the code again.
  const code = shownCode('VERIFY_EMAIL', email)

  return (
    <AccountScreen
      title="Verify Email"
      icon="mark_email_read"
      size="md-wide"
      dismissible={false}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" disabled={verify.busy} onClick={onBack}>
            Back
          </Button>
          <Button variant="ghost" loading={resend.busy} disabled={countdown > 0} onClick={sendAgain}>
            {countdown > 0 ? `Resend in ${countdown}s` : 'Resend code'}
          </Button>
        </DialogFooter>
      }
    >
      <p className="text-center text-[13px] text-muted">
        Code sent to <span className="font-mono text-text">{maskEmail(email)}</span>
      </p>
      {code && (
        <Hint>
          No mail server is set up, so your code is shown here:{' '}
          <strong className="font-mono text-sm tracking-widest select-text" data-code={code}>
            {code}
          </strong>
        </Hint>
      )}
      <ErrorLine>{verify.error || resend.error}</ErrorLine>
      <CodeBoxes
        // With new boxes the first one has the focus again.
        key={tries}
        digits={digits}
        disabled={verify.busy}
        onChange={(next) => {
          setDigits(next)
          verify.setError('')
          resend.setError('')
        }}
        onComplete={submit}
      />
      {verify.busy && (
        <p className="flex items-center justify-center gap-2 text-[13px] text-muted">
          <Spinner size={16} inline /> Verifying…
        </p>
      )}
      {(code || accountHome !== 'local') && (
        <Hint>Expires in 10 minutes.{!code && ' Check spam folder.'}</Hint>
      )}
    </AccountScreen>
  )
}
