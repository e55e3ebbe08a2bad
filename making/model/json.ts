function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The JSON in a model's text: a fenced block, the stretch between braces, or all of it. */
export function extractModelJson(text: unknown): unknown {
  if (typeof text !== 'string' || !text) return null
  const fenced = /```(?:json)?[ \t]*\r?\n([\s\S]*?)```/i.exec(text)?.[1]
  const from = text.indexOf('{')
  const to = text.lastIndexOf('}')
  const braces = from >= 0 && to > from ? text.slice(from, to + 1) : undefined
  for (const candidate of [fenced, braces, text]) {
    const value = candidate === undefined ? undefined : parsed(candidate)
    if (value !== undefined) return value
  }
  return null
}

const CLOSED_BY: Record<string, string> = { '{': '}', '[': ']' }

/** What is open at the end of a JSON text, and where an element last ended near its top. */
function scan(text: string): { open: string[]; lastEnd: number } {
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
  return { open, lastEnd }
}

/** Closes an answer that was cut off, after its last complete element. */
export function repairTruncatedJson(text: unknown): unknown {
  if (typeof text !== 'string' || !text.includes('{')) return null
  const json = text.slice(text.indexOf('{'))
  const { open, lastEnd } = scan(json)
  if (open.length === 0 || lastEnd < 0) return null
  const kept = json.slice(0, lastEnd + 1)
  return parsed(kept + scan(kept).open.reverse().join('')) ?? null
}

export const parseModelJson = (text: unknown): unknown => extractModelJson(text) ?? repairTruncatedJson(text)
