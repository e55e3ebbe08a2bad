/** A token with one quoted part may hold blanks: text="Hello World". */
const TOKEN = /[^\s"]*"[^"]*"[^\s"]*|\S+/g

const COMMENT = /(?:^|\s)#(?:\s.*)?$/

export interface ScriptLine {
  number: number
  tokens: string[]
}

/** Without its quotes. */
export const plain = (token: string | undefined) => (token ?? '').replaceAll('"', '')

/** Absent for what is no number. */
export function numberIn(token: string | undefined): number | undefined {
  const text = plain(token)
  const value = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(value) ? value : undefined
}

/** A comment begins at a lone "#", wherever that stands; "#ff0000" is a colour. */
const withoutComment = (line: string) => {
  const start = line.search(/(?:^|\s)#\s/)
  return (start < 0 ? line : line.slice(0, start)).replace(COMMENT, '').trim()
}

/** The lines of a script with their macros filled in; lines that define one are gone. */
export function readLines(script: string): ScriptLine[] {
  const macros = new Map<string, string[]>()
  return script.split(/\r?\n/).flatMap((line, index) => {
    const given = withoutComment(line).match(TOKEN) ?? []
    if (given.length === 0) return []
    if (given[0]!.toLowerCase() === 'def') {
      macros.set(given[1] ?? '', given.slice(2))
      return []
    }
    const tokens = given.flatMap((token) => (token.startsWith('+') && macros.get(token.slice(1))) || [token])
    return tokens.length > 0 ? [{ number: index + 1, tokens }] : []
  })
}
