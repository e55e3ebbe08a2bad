/*
 * Finds the markup within one line and draws it. The parser takes the leftmost match of any form,
 * keeps the text before it as a plain piece and goes on behind it until nothing matches. Forms
 * don't nest: what stands inside bold or a link is shown as it is.
 */
import type { ReactNode } from 'react'
import { attempt } from '@/common/basics'

interface Piece {
  kind: 'text' | 'bold' | 'code' | 'link' | 'italic'
  text: string
  href?: string
}

/** At the same place the first one wins. */
const FORMS: readonly { kind: Piece['kind']; pattern: RegExp }[] = [
  { kind: 'bold', pattern: /\*\*(.+?)\*\*/ },
  { kind: 'code', pattern: /`([^`]+)`/ },
  { kind: 'link', pattern: /\[([^\]]+)\]\(([^)]+)\)/ },
  // "3*5 s + 2*4 s" multiplies.
  { kind: 'italic', pattern: /(?<![\w*])\*(?!\s)([^*]+)(?<!\s)\*(?![\w*])/ },
  // Our own notes are written so.
  { kind: 'italic', pattern: /(?<![\w_])_([^_\s][^_]*)_(?![\w_])/ },
]

/** Models and web pages write links too: only these addresses can do no harm. */
const safeAddress = (address: string): string | undefined =>
  attempt(() => {
    // An address without a protocol, such as page.html, makes new URL throw, hence the attempt
    // around it. The parsed protocol is in lower case and ends with its colon, as the pattern
    // expects.
    const { protocol, href } = new URL(address.trim())
    return /^(?:https?|mailto):$/.test(protocol) ? href : undefined
  })

function pieceOf(kind: Piece['kind'], [whole, text, address]: RegExpExecArray): Piece {
  if (kind !== 'link') return { kind, text: text! }
  const href = safeAddress(address!)
  // A refused link stays readable in full, brackets and address included.
  return href ? { kind, text: text!, href } : { kind: 'text', text: whole }
}

export function parseInline(line: string): Piece[] {
  const pieces: Piece[] = []
  let rest = line
  while (rest) {
    // The sort is stable, so matches at the same place keep the order of FORMS.
    const [first] = FORMS.flatMap(({ kind, pattern }) => {
      const match = pattern.exec(rest)
      return match ? [{ kind, match }] : []
    }).sort((a, b) => a.match.index - b.match.index)
    if (!first) break
    const { kind, match } = first
    if (match.index > 0) pieces.push({ kind: 'text', text: rest.slice(0, match.index) })
    pieces.push(pieceOf(kind, match))
    // A match includes its marks and is never empty, so the rest shrinks each time and the loop
    // ends.
    rest = rest.slice(match.index + match[0].length)
  }
  if (rest) pieces.push({ kind: 'text', text: rest })
  return pieces
}

function drawPiece({ kind, text, href }: Piece, index: number): ReactNode {
  switch (kind) {
    case 'bold':
      return <strong key={index}>{text}</strong>
    case 'code':
      return (
        <code key={index} className="rounded bg-text/8 px-1 py-px font-mono text-[0.92em]">
          {text}
        </code>
      )
    case 'italic':
      return <em key={index}>{text}</em>
    case 'link':
      return (
        <a
          key={index}
          href={href}
          title={href}
          target="_blank"
          rel="noopener noreferrer"
          className="text-accent hover:underline"
        >
          {text}
        </a>
      )
    default:
      return text
  }
}

/** A line without markup comes back as it is. */
export function renderInlineMarkdown(line: string): ReactNode {
  const pieces = parseInline(line)
  // A refused link counts as text here too.
  return pieces.every(({ kind }) => kind === 'text') ? line : pieces.map(drawPiece)
}
