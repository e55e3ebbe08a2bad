/** A set of texts in the page's storage; what can't be read counts as empty. */
export function readLocalList(key: string): string[] {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(value) ? value.map(String) : []
  } catch {
    return []
  }
}

/** Answers whether the value could be stored. */
export function writeLocal(key: string, value: unknown): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch {
    return false
  }
}

export function addToLocalList(key: string, texts: readonly (string | null | undefined)[]): void {
  const known = readLocalList(key)
  const fresh = texts.filter((text): text is string => Boolean(text) && !known.includes(text!))
  if (fresh.length > 0) writeLocal(key, [...known, ...new Set(fresh)])
}

export function removeFromLocalList(key: string, texts: readonly (string | null | undefined)[]): void {
  const known = readLocalList(key)
  const left = known.filter((text) => !texts.includes(text))
  if (left.length < known.length) writeLocal(key, left)
}
