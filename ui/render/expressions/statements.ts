const TOKEN = /"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|`(?:\\.|[^`\\])*`|\/\/[^\n]*|\/\*[\s\S]*?\*\/|[\s\S]/g

const CLOSED: Readonly<Record<string, number>> = { '(': 1, '[': 1, '{': 1, ')': -1, ']': -1, '}': -1 }

/** Where a line can't end yet, and what can't begin one of its own. */
const GOES_ON = /(?:[?:.,*%&|<>=^!~/]|(?<!\+)\+|(?<!-)-)$/
/** Enough to find the last one that is no blank. */
const LAST_LETTERS = 1000
const CONTINUES = /^(?:[?:.,*%&|<>=^]|\/|\+(?!\+)|-(?!-)|else\b)/

/** The statements of code that people wrote, which end at a semicolon or with their line. Comments are left out. */
export function statementsOf(code: string): string[] {
  const tokens = code.match(TOKEN) ?? []
  const statements = ['']
  let [open, isNewLine] = [0, false]
  for (const [i, token] of tokens.entries()) {
    const last = statements.at(-1)!
    const isComment = /^\/[/*]/.test(token)
    if (open === 0 && token === ';') statements.push('')
    else if (open === 0 && isNewLine && !isComment && /\S/.test(token)) {
      const goesOn =
        GOES_ON.test(last.slice(-LAST_LETTERS).trimEnd()) || CONTINUES.test(tokens.slice(i, i + 5).join(''))
      if (goesOn) statements[statements.length - 1] += token
      else statements.push(token)
    } else statements[statements.length - 1] += isComment ? ' ' : token
    if (token === '\n') isNewLine = true
    else if (!isComment && /\S/.test(token)) isNewLine = false
    open = Math.max(0, open + (CLOSED[token] ?? 0))
  }
  return statements.map((statement) => statement.trim()).filter(Boolean)
}
