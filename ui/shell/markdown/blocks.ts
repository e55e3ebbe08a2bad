/**
 * Splits a text into blocks, line by line. A fence takes everything up to the next fence, a row of
 * cells joins the table directly before it or begins one, and any other line becomes one block of
 * its own, so neighbouring paragraph lines are not joined.
 */
export type Block =
  | { kind: 'rule' | 'space' }
  | { kind: 'heading'; level: 1 | 2 | 3; text: string }
  | { kind: 'code' | 'paragraph' | 'quote'; text: string }
  | { kind: 'item'; mark: string; isIndented: boolean; text: string }
  | { kind: 'table'; rows: string[][] }

/** The cells of a table's line; a bar of the text itself stands behind a backslash. */
function cellsOf(line: string): string[] | null {
  const row = line.trim()
  if (!/^\|.*\|$/.test(row)) return null
  return row
    .slice(1, -1)
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))
}
const isTableRule = (cells: readonly string[]) => cells.every((cell) => /^:?-{3,}:?$/.test(cell))

function lineBlock(line: string): Block {
  // Only blank lines and rules are judged trimmed. The other forms see the line's indentation, so
  // an indented heading is a paragraph.
  const trimmed = line.trim()
  if (!trimmed) return { kind: 'space' }
  if (/^(?:-{3,}|\*{3,})$/.test(trimmed)) return { kind: 'rule' }
  const heading = /^(#{1,3})\s+(.+)$/.exec(line)
  if (heading) return { kind: 'heading', level: heading[1]!.length as 1 | 2 | 3, text: heading[2]! }
  // "  2) Cut" gives the mark "2.", isIndented true and the text "Cut".
  const item = /^(\s*)(?:[-*]|(\d+)[.)])\s+(.+)$/.exec(line)
  if (item)
    return { kind: 'item', mark: item[2] ? `${item[2]}.` : '•', isIndented: item[1] !== '', text: item[3]! }
  const quote = /^>\s?(.*)$/.exec(line)
  return quote ? { kind: 'quote', text: quote[1]! } : { kind: 'paragraph', text: line }
}

/** The few forms that our own texts and the models' answers use. */
export function parseMarkdown(text: string): Block[] {
  const blocks: Block[] = []
  const lines = text.split(/\r?\n/)
  const isFence = (line: string) => line.trim().startsWith('```')
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    const cells = cellsOf(line)
    const last = blocks.at(-1)
    if (isFence(line)) {
      const end = lines.findIndex((other, index) => index > at && isFence(other))
      blocks.push({ kind: 'code', text: lines.slice(at + 1, end < 0 ? undefined : end).join('\n') })
      // At the closing fence, the loop's own step moves past it. A fence that is never closed
      // takes the rest of the text and ends the loop.
      at = end < 0 ? lines.length : end
    } else if (cells && last?.kind === 'table') last.rows.push(...(isTableRule(cells) ? [] : [cells]))
    else blocks.push(cells ? { kind: 'table', rows: [cells] } : lineBlock(line))
  }
  return blocks
}
