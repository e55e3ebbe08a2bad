/*
 * Shows a text as React elements. It is parsed into blocks, each block is drawn by its kind, and
 * the text of all but code goes through the inline markup on the way. Everything ends up as React
 * children, so HTML in the text appears as written instead of becoming elements. Positions serve
 * as keys because blocks have no identity of their own and the drawn elements keep no state.
 */
import type { ReactNode } from 'react'
import { cx } from '@/ui/shell/kit'
import { type Block, parseMarkdown } from './blocks'
import { renderInlineMarkdown } from './inline'

/**
 * The first row is the head, whatever follows it. Rows are drawn with the cells they have, so a
 * short one is not filled up.
 */
const Table = ({ rows: [head = [], ...rows] }: { rows: string[][] }) => (
  <div className="my-1 overflow-x-auto">
    <table className="text-left text-xs">
      <thead className="text-muted">
        <tr>
          {head.map((cell, at) => (
            <th key={at} className="border-b border-line py-1 pr-4 font-medium whitespace-nowrap">
              {renderInlineMarkdown(cell)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, line) => (
          <tr key={line}>
            {row.map((cell, at) => (
              <td key={at} className="max-w-80 border-b border-line/50 py-1 pr-4 align-top">
                {renderInlineMarkdown(cell)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)

const HEADINGS = { 1: 'text-[18px]', 2: 'text-base', 3: 'text-[15px]' } as const

function drawBlock(block: Block, index: number): ReactNode {
  switch (block.kind) {
    case 'space':
      return <div key={index} className="h-2" />
    case 'rule':
      return <hr key={index} className="my-1 border-line" />
    case 'heading': {
      // One level lower than written: level 1 becomes h2 and level 3 becomes h4. The cast only
      // gives JSX a single tag to check.
      const Heading = `h${block.level + 1}` as 'h2'
      return (
        <Heading key={index} className={cx('leading-snug font-semibold', HEADINGS[block.level])}>
          {renderInlineMarkdown(block.text)}
        </Heading>
      )
    }
    case 'code':
      // Stays out of the inline markup, so stars and underscores in code remain visible.
      return (
        <pre key={index} className="my-1 overflow-x-auto rounded-md bg-text/6 p-2 font-mono text-xs">
          {block.text}
        </pre>
      )
    case 'item':
      // The mark is drawn as text instead of by a list element, which keeps the numbers just as
      // the text counts them.
      return (
        <div key={index} className={cx('flex gap-2', block.isIndented && 'pl-4')}>
          <span className="shrink-0 text-muted tabular-nums">{block.mark}</span>
          <span className="min-w-0">{renderInlineMarkdown(block.text)}</span>
        </div>
      )
    case 'table':
      return <Table key={index} rows={block.rows} />
    case 'quote':
      return (
        <blockquote key={index} className="border-l-2 border-line pl-3 text-muted">
          {renderInlineMarkdown(block.text)}
        </blockquote>
      )
    default:
      return <p key={index}>{renderInlineMarkdown(block.text)}</p>
  }
}

/** The view of a text as the assistant and our reports write it. */
const renderMarkdown = (text?: string | null): ReactNode[] | null =>
  text ? parseMarkdown(text).map(drawBlock) : null

export const Markdown = ({ text, className }: { text?: string | null; className?: string }) => (
  <div className={cx('text-[13px] leading-5 wrap-anywhere select-text', className)}>
    {renderMarkdown(text)}
  </div>
)
