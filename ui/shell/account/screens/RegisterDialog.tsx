import { type FormEvent, useState } from 'react'
import { Button, DialogFooter, Modal, useTask } from '@/ui/shell/kit'
import { accountHome } from '../cloud'
import type { AuthError } from '../errors'
import { authService } from '../service'
import { ErrorLine, Field, type FieldProps, Hint } from './parts'
import { checkRegistration, type Registration, type RegistrationErrors } from './registration'

interface RegisterDialogProps {
  onClose: () => void
  onLogin: () => void
  onNeedsVerification: (email: string) => void
}

const FIELDS: (FieldProps & { name: keyof Registration })[] = [
  {
    name: 'email',
    id: 'register-email',
    label: 'Email',
    type: 'email',
    autoComplete: 'username',
    placeholder: 'you@example.com',
    autoFocus: true,
  },
  {
    name: 'displayName',
    id: 'register-name',
    label: 'Display Name',
    maxLength: 100,
    placeholder: 'Your Name',
  },
  {
    name: 'password',
    id: 'register-password',
    label: 'Password',
    type: 'password',
    autoComplete: 'new-password',
    placeholder: 'At least 8 characters',
    hint: 'Must contain uppercase, lowercase, and a number',
  },
  {
    name: 'confirmation',
    id: 'register-confirm',
    label: 'Confirm Password',
    type: 'password',
    autoComplete: 'new-password',
    placeholder: 'Confirm your password',
  },
]

export function RegisterDialog({ onClose, onLogin, onNeedsVerification }: RegisterDialogProps) {
  const [form, setForm] = useState<Registration>({
    email: '',
    displayName: '',
    password: '',
    confirmation: '',
  })
  const [errors, setErrors] = useState<RegistrationErrors>({})
  const task = useTask(({ code, message }) =>
    code === 'EMAIL_IN_USE' ? '' : message || 'Registration failed. Please try again.',
  )

  const submit = (event: FormEvent) => {
    event.preventDefault()
    const faults = checkRegistration(form)
    setErrors(faults)
    if (task.busy || Object.keys(faults).length > 0) return
    void task.run(async () => {
      try {
        await authService.register(form.email, form.password, form.displayName)
        onNeedsVerification(form.email)
      } catch (error) {
        if ((error as AuthError).code === 'EMAIL_IN_USE')
          setErrors({ email: 'An account with this email already exists' })
        throw error
      }
    })
  }

  return (
    <Modal
      title="Create Account"
      icon="person_add"
      size="md-wide"
      position="absolute"
      scrim="transparent"
      busy={task.busy}
      onClose={onClose}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" disabled={task.busy} onClick={onLogin}>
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
        {FIELDS.map(({ name, ...field }) => (
          <Field
            key={name}
            {...field}
            disabled={task.busy}
            error={errors[name]}
            value={form[name]}
            onChange={(event) => {
              setForm({ ...form, [name]: event.target.value })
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
    </Modal>
  )
}
