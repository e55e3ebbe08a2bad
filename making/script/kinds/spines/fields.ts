import type { SpineField } from '../types'

/** What a story must say of itself, by the name of each answer. */
export const asked = (fields: Readonly<Record<string, string | Omit<SpineField, 'key'>>>): SpineField[] =>
  Object.entries(fields).map(([key, field]) =>
    typeof field === 'string' ? { key, ask: field } : { key, ...field },
  )

/** An answer that must speak of this subject, not of any. */
export const anchored = (ask: string, minChars?: number) => ({ ask, anchored: true, minChars })
