const CHAT_KEYS = 'videoeditor_chat_'

/** What may follow a path or an id that ends there: "/p/Film" is not meant by "/p/Film 2" or "/p/Film_2". */
const ENDS_PATH = /^[:|/\\]/
const ENDS_ID = /^[^a-z0-9]/i

export function keyNames(key: string, text: string): boolean {
  if (!text) return false
  const ends = /[/\\]/.test(text) ? ENDS_PATH : ENDS_ID
  for (let at = key.indexOf(text); at >= 0; at = key.indexOf(text, at + 1)) {
    const rest = key.slice(at + text.length)
    const starts = at === 0 || /[^a-z0-9]/i.test(key[at - 1]!)
    if (starts && (rest === '' || ends.test(rest))) return true
  }
  return false
}

/** Removes what the page's storage holds of a project; its chats have their own way. */
export function forgetProjectLocalKeys(id?: string | null, path?: string | null): void {
  const texts = [id, path].filter((text): text is string => Boolean(text))
  for (const key of Object.keys(localStorage)) {
    if (key.startsWith(CHAT_KEYS)) continue
    if (texts.some((text) => keyNames(key, text))) localStorage.removeItem(key)
  }
}
