/**
 * Defines the registration form and the rules it must meet before it is sent. checkRegistration
 * gathers at most one message per field, and passwordFault is its password rule on its own, so
 * that a reset can apply the same one.
 */
export interface Registration {
  email: string
  displayName: string
  password: string
  confirmation: string
}

export type RegistrationErrors = Partial<Record<keyof Registration, string>>

export function passwordFault(password: string): string | undefined {
  if (password.length < 8) return 'Password must be at least 8 characters'
  // Only unaccented letters and the digits 0 to 9 count.
  if (![/[a-z]/, /[A-Z]/, /[0-9]/].every((kind) => kind.test(password)))
    return 'Password must contain uppercase, lowercase, and a number'
  return undefined
}

/** Every fault of the form at once; none when it may be sent. */
export function checkRegistration(form: Registration): RegistrationErrors {
  const errors: RegistrationErrors = {}
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(form.email)) errors.email = 'Please enter a valid email address'
  if (form.displayName.length < 2) errors.displayName = 'Display name must be at least 2 characters'
  const fault = passwordFault(form.password)
  if (fault) errors.password = fault
  if (form.confirmation !== form.password) errors.confirmation = 'Passwords do not match'
  return errors
}
