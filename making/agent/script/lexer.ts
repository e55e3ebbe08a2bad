/** A token with one quoted part may hold blanks, and quotes of its own: text="Say \"hello\" twice". */
const TOKEN = /[^\s"]*"(?:\\"|[^"])*"[^\s"]*|„(?:„[^“”]*[“”]|[^“”])*[“”]|“[^”]*”|(?<!\S)'[^']*'(?!\S)|\S+/g
/** A text in other quotes, as people write them. */
const OTHER_QUOTES = /^(?:„(.*)[“”]|“(.*)”|'(.*)')$/

export interface ScriptLine {
  number: number
  tokens: string[]
}

/** Without the quotes around it. */
export const plain = (token: string | undefined) =>
  (token ?? '').replace(/(\\)?"/g, (_, own) => (own ? '"' : ''))

const DECIMAL_COMMA = /(?<=^-?\d*),(?=\d+$)/
/** Units that every number of its kind has anyway, and the comma of a list. */
const ENDING = /(?<=\d)(?:px|s|deg|°)?,?$/i

/** Absent for what is no number. */
export function numberIn(token: string | undefined): number | undefined {
  const text = plain(token).replace(ENDING, '')
  const value = text.trim() === '' ? Number.NaN : Number(text.replace(DECIMAL_COMMA, '.'))
  return Number.isFinite(value) ? value : undefined
}

/** A comment begins at a lone "#", wherever that stands; "#ff0000" is a colour. */
function tokensOf(line: string): string[] {
  const tokens = (line.match(TOKEN) ?? []).map((token) => {
    const words = OTHER_QUOTES.exec(token)
      ?.slice(1)
      .find((found) => found !== undefined)
    return words === undefined ? token : `"${words.replaceAll('"', '\\"')}"`
  })
  const comment = tokens.indexOf('#')
  return comment < 0 ? tokens : tokens.slice(0, comment)
}

/** The lines of a script with their macros filled in; lines that define one are gone. */
export function readLines(script: string): ScriptLine[] {
  const macros = new Map<string, string[]>()
  return script.split(/\r?\n/).flatMap((line, index) => {
    const given = tokensOf(line)
    if (given.length === 0) return []
    if (given[0]!.toLowerCase() === 'def') {
      macros.set(given[1] ?? '', given.slice(2))
      return []
    }
    const tokens = given.flatMap((token) => (token.startsWith('+') && macros.get(token.slice(1))) || [token])
    return tokens.length > 0 ? [{ number: index + 1, tokens }] : []
  })
}
