/** Why a new password won't do; none when it will. */
export function newPasswordFault(next: string, repeated: string): string | null {
  if (next !== repeated) return 'Passwörter stimmen nicht überein'
  if (next.length < 8) return 'Passwort muss mindestens 8 Zeichen lang sein'
  if (![/[a-z]/, /[A-Z]/, /[0-9]/].every((kind) => kind.test(next)))
    return 'Passwort braucht Groß-/Kleinbuchstaben und eine Zahl'
  return null
}
