export const CODE_LENGTH = 6

/** The six digits of a pasted text, or null when it holds fewer. */
export function pastedCode(text: string): string[] | null {
  const digits = text.replace(/\D/g, '').slice(0, CODE_LENGTH)
  return digits.length === CODE_LENGTH ? [...digits] : null
}

export function maskEmail(email: string): string {
  const at = email.lastIndexOf('@')
  return at < 2 ? email : `${email.slice(0, 2)}***${email.slice(at)}`
}
