const CLOSED_BY: Readonly<Record<string, string>> = { '{': '}', '[': ']' }

/** Where a JSON text that was cut off stands at its end, and where an element last ended near its top. */
export function openIn(text: string): { open: string[]; inString: boolean; lastEnd: number } {
  const open: string[] = []
  let lastEnd = -1
  let inString = false
  for (let index = 0; index < text.length; index++) {
    const char = text[index]!
    if (inString) {
      if (char === '\\') index++
      else if (char === '"') inString = false
    } else if (char === '"') inString = true
    else if (CLOSED_BY[char]) open.push(CLOSED_BY[char])
    else if (char === '}' || char === ']') {
      open.pop()
      if (open.length <= 2) lastEnd = index
    }
  }
  return { open, inString, lastEnd }
}

/** Closes a JSON text that was cut off: an open string, then all open lists and objects. */
export function closedJson(text: string): string {
  const { open, inString } = openIn(text)
  const kept = inString ? `${text}"` : text.replace(/(?<![\s,])[\s,]+$/, '')
  return kept + open.reverse().join('')
}
