import { Fragment, type ReactNode } from 'react'

type Block =
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'quote' | 'paragraph'; text: string }
  | { kind: 'list'; items: string[] }
  | { kind: 'table'; rows: string[][] }

const isRule = (cells: readonly string[]) => cells.every((cell) => /^:?-{3,}:?$/.test(cell))

/** The cells of a table's line; a bar of the text itself stands behind a backslash. */
const cellsOf = (line: string) =>
  line
    .trim()
    .slice(1, -1)
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))

/** The few forms that our own texts and the models' answers use. */
function parseMarkdown(markdown: string): Block[] {
  const blocks: Block[] = []
  for (const line of markdown.split('\n')) {
    const last = blocks.at(-1)
    const heading = /^(#{1,6})\s+(.*)$/.exec(line)
    const item = /^\s*[-*]\s+(.*)$/.exec(line)
    const quote = /^>\s?(.*)$/.exec(line)
    const cells = /^\|.*\|$/.test(line.trim()) && cellsOf(line)
    if (cells && last?.kind === 'table') last.rows.push(...(isRule(cells) ? [] : [cells]))
    else if (cells) blocks.push({ kind: 'table', rows: [cells] })
    else if (heading) blocks.push({ kind: 'heading', level: heading[1]!.length, text: heading[2]! })
    else if (item && last?.kind === 'list') last.items.push(item[1]!)
    else if (item) blocks.push({ kind: 'list', items: [item[1]!] })
    else if (quote) blocks.push({ kind: 'quote', text: quote[1]! })
    else if (line.trim()) blocks.push({ kind: 'paragraph', text: line.trim() })
  }
  return blocks
}

/** Bold, italic and code; everything else is shown as it stands. */
function inline(text: string): ReactNode[] {
  return text.split(/(\*\*[^*]+\*\*|_[^_\s][^_]*_(?!\w)|`[^`]+`)/g).map((part, index) => {
    if (part.startsWith('**') && part.length > 4) return <strong key={index}>{part.slice(2, -2)}</strong>
    if (part.startsWith('`') && part.length > 2) return <code key={index}>{part.slice(1, -1)}</code>
    if (part.startsWith('_') && part.endsWith('_') && part.length > 2)
      return <em key={index}>{part.slice(1, -1)}</em>
    return <Fragment key={index}>{part}</Fragment>
  })
}

const Table = ({ rows: [head = [], ...rows] }: { rows: string[][] }) => (
  <div className="overflow-x-auto">
    <table className="text-left text-xs">
      <thead className="text-muted">
        <tr>
          {head.map((cell, at) => (
            <th key={at} className="border-b border-line py-1 pr-4 font-medium whitespace-nowrap">
              {inline(cell)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, line) => (
          <tr key={line}>
            {row.map((cell, at) => (
              <td key={at} className="max-w-80 border-b border-line/50 py-1 pr-4 align-top">
                {inline(cell)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)

const HEADINGS = ['text-base font-bold', 'mt-3 text-sm font-semibold', 'mt-2 text-[13px] font-semibold']

function drawBlock(block: Block, index: number): ReactNode {
  switch (block.kind) {
    case 'heading': {
      const Heading = `h${Math.min(6, block.level + 1)}` as 'h2'
      return (
        <Heading key={index} className={HEADINGS[Math.min(block.level, HEADINGS.length) - 1]}>
          {inline(block.text)}
        </Heading>
      )
    }
    case 'list':
      return (
        <ul key={index} className="flex list-disc flex-col gap-0.5 pl-4 marker:text-muted">
          {block.items.map((item, at) => (
            <li key={at}>{inline(item)}</li>
          ))}
        </ul>
      )
    case 'table':
      return <Table key={index} rows={block.rows} />
    case 'quote':
      return (
        <blockquote key={index} className="border-l-2 border-line pl-3 text-muted">
          {inline(block.text)}
        </blockquote>
      )
    default:
      return <p key={index}>{inline(block.text)}</p>
  }
}

export const Markdown = ({ text }: { text: string }) => (
  <div className="flex flex-col gap-2 text-[13px] wrap-anywhere select-text">
    {parseMarkdown(text).map(drawBlock)}
  </div>
)
