/*
 * Collects the data for a new account, checks it and has authService create the account. Values,
 * errors and inputs are all keyed by the names in Registration, so one table and one loop draw the
 * whole form. Faults appear under the field they belong to, other failures in the line at the top.
 * Success signs nobody in; it leads on to the verification of the address.
 */
import { type FormEvent, useState } from 'react'
import { Button, DialogFooter, useTask } from '@/ui/shell/kit'
import { accountHome } from '../cloud'
import type { AuthError } from '../errors'
import { authService } from '../service'
import { AccountScreen, EMAIL_FIELD, ErrorLine, Field, type FieldProps, Hint } from './parts'
import { checkRegistration, type Registration, type RegistrationErrors } from './registration'

interface RegisterDialogProps {
  /** An address that was typed before. */
  knownEmail: string
  onLogin: (email: string) => void
  onNeedsVerification: (email: string) => void
}

/**
 * Shared by both password fields; new-password tells password managers to offer a fresh password
 * and not a stored one.
 */
const password = { type: 'password', autoComplete: 'new-password' }

/**
 * The order of the keys is the order on the screen. Because of the Record type, a new member of
 * Registration doesn't compile until it has an entry here.
 */
const FIELDS: Record<keyof Registration, FieldProps> = {
  email: { ...EMAIL_FIELD, id: 'register-email', autoFocus: true },
  displayName: { id: 'register-name', label: 'Display Name', maxLength: 100, placeholder: 'Your Name' },
  password: {
    ...password,
    id: 'register-password',
    label: 'Password',
    placeholder: 'At least 8 characters',
    hint: 'Must contain uppercase, lowercase, and a number',
  },
  confirmation: {
    ...password,
    id: 'register-confirm',
    label: 'Confirm Password',
    placeholder: 'Confirm your password',
  },
}
/**
 * The address is left out because it starts from knownEmail.
 */
const EMPTY = { displayName: '', password: '', confirmation: '' }

export function RegisterDialog({ knownEmail, onLogin, onNeedsVerification }: RegisterDialogProps) {
  const [form, setForm] = useState<Registration>({ ...EMPTY, email: knownEmail })
  const [errors, setErrors] = useState<RegistrationErrors>({})
  // A taken address is reported under its own field, so the general line gets an empty text for
  // it.
  const task = useTask(({ code, message }) =>
    code === 'EMAIL_IN_USE' ? '' : message || 'Registration failed. Please try again.',
  )

  const leave = () => onLogin(form.email)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    const faults = checkRegistration(form)
    // Set even when there are no faults, which clears the marks of an earlier attempt.
    setErrors(faults)
    if (task.busy || Object.keys(faults).length > 0) return
    void task.run(async () => {
      try {
        await authService.register(form.email, form.password, form.displayName)
        // register has signed the new user out again by now, so the next screen gets the address
        // and not a user.
        onNeedsVerification(form.email)
      } catch (error) {
        if ((error as AuthError).code === 'EMAIL_IN_USE')
          setErrors({ email: 'An account with this email already exists' })
        // Thrown on so that the task learns of the failure too; without this a taken address would
        // count as a success.
        throw error
      }
    })
  }

  return (
    <AccountScreen
      title="Create Account"
      icon="person_add"
      size="md-wide"
      busy={task.busy}
      onClose={leave}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" disabled={task.busy} onClick={leave}>
            Already have an account?
          </Button>
          <Button type="submit" form="register-form" loading={task.busy}>
            {task.busy ? 'Creating…' : 'Create Account'}
          </Button>
        </DialogFooter>
      }
    >
      <form id="register-form" className="flex flex-col gap-4" noValidate onSubmit={submit}>
        <ErrorLine>{task.error}</ErrorLine>
        {(Object.keys(FIELDS) as (keyof Registration)[]).map((name) => (
          <Field
            key={name}
            {...FIELDS[name]}
            disabled={task.busy}
            error={errors[name]}
            value={form[name]}
            onChange={(event) => {
              setForm({ ...form, [name]: event.target.value })
              // The key stays with the value undefined. That blocks nothing, because submit counts
              // the keys of a fresh check and not of this state.
              setErrors({ ...errors, [name]: undefined })
              task.setError('')
            }}
          />
        ))}
        <Hint>
          {accountHome === 'cloud'
            ? 'Afterwards, open the link that is sent to this address.'
            : 'Verify via 6-digit code after registration.'}
        </Hint>
      </form>
    </AccountScreen>
  )
}
