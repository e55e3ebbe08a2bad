/*
 * Sets a new password with a reset code that the caller already holds, so nobody has to type the
 * code. The password must first pass the same rule as at registration; then the service is asked,
 * and onDone tells the caller that it has worked. A broken rule and a failed request both end in
 * the one error line above the field, and typing clears it.
 */
import { type FormEvent, useState } from 'react'
import { Button, useTask } from '@/ui/shell/kit'
import { authService } from '../service'
import { ErrorLine, Field, Hint } from './parts'
import { passwordFault } from './registration'

interface NewPasswordFormProps {
  email: string
  code: string
  onDone: () => void
}

/** Stands in for the link in an e-mail where the accounts of this machine have no mail server. */
export function NewPasswordForm({ email, code, onDone }: NewPasswordFormProps) {
  const [password, setPassword] = useState('')
  const task = useTask(({ message }) => message || 'The password could not be changed. Please try again.')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Undefined means that the password passes, as "Passw0rd" does; "password1" is refused for its
    // missing uppercase letter.
    const fault = passwordFault(password)
    if (fault) task.setError(fault)
    else
      void task.run(async () => {
        // The address goes along because the service needs it beside the code, and also to forget
        // the shown code afterwards.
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
          task.setError('')
        }}
      />
      <Button type="submit" size="md" loading={task.busy}>
        Set New Password
      </Button>
    </form>
  )
}
