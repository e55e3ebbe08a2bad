const CLOSED_BY: Readonly<Record<string, string>> = { '{': '}', '[': ']' }

/** Closes a JSON text that was cut off: an open string, then all open lists and objects. */
export function closedJson(text: string): string {
  const open: string[] = []
  let inString = false
  for (let index = 0; index < text.length; index++) {
    const char = text[index]!
    if (inString) {
      if (char === '\\') index++
      else if (char === '"') inString = false
    } else if (char === '"') inString = true
    else if (CLOSED_BY[char]) open.push(CLOSED_BY[char])
    else if (char === '}' || char === ']') open.pop()
  }
  const kept = inString ? `${text}"` : text.replace(/[\s,]+$/, '')
  return kept + open.reverse().join('')
}
