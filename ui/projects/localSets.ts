import { storedList, storeJson } from '@/common/basics'

/** A set of texts in the page's storage; what can't be read counts as empty. */
export const readLocalList = (key: string): string[] => storedList(key).map(String)

export function addToLocalList(key: string, texts: readonly (string | null | undefined)[]): void {
  const known = readLocalList(key)
  const fresh = texts.filter((text): text is string => Boolean(text) && !known.includes(text!))
  if (fresh.length > 0) storeJson(key, [...known, ...new Set(fresh)])
}

export function removeFromLocalList(key: string, texts: readonly (string | null | undefined)[]): void {
  const known = readLocalList(key)
  const left = known.filter((text) => !texts.includes(text))
  if (left.length < known.length) storeJson(key, left)
}
