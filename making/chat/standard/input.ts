/** What a model gave as text. */
export const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Ends a tool; the model reads the reason. */
export function refuse(reason: string): never {
  throw new Error(reason)
}
