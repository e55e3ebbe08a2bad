/*
 * Pins down how Markdown is cut up: `parseMarkdown` turns a whole text into blocks, `parseInline`
 * one line into pieces. Each row holds the full expected result, so an extra, missing or reordered
 * part fails it.
 */
import { describe, expect, test } from 'vitest'
import { parseMarkdown } from './blocks'
import { parseInline } from './inline'

describe('blocks', () => {
  // A fence that is never closed runs to the end of the text, and nothing inside it is parsed.
  // Four hashes stay a paragraph, and `\|` is a pipe within its cell.
  test.each([
    ['#### x', [{ kind: 'paragraph', text: '#### x' }]],
    ['### x', [{ kind: 'heading', level: 3, text: 'x' }]],
    ['  * x', [{ kind: 'item', mark: '•', isIndented: true, text: 'x' }]],
    ['10) x', [{ kind: 'item', mark: '10.', isIndented: false, text: 'x' }]],
    ['a\n\n***', [{ kind: 'paragraph', text: 'a' }, { kind: 'space' }, { kind: 'rule' }]],
    ['```', [{ kind: 'code', text: '' }]],
    ['```js\n# a\n\n- b', [{ kind: 'code', text: '# a\n\n- b' }]],
    [
      '```\na\n```\nb',
      [
        { kind: 'code', text: 'a' },
        { kind: 'paragraph', text: 'b' },
      ],
    ],
    [
      '|a|b\\|c|\n|---|---|\n|1|2|',
      [
        {
          kind: 'table',
          rows: [
            ['a', 'b|c'],
            ['1', '2'],
          ],
        },
      ],
    ],
  ])('%j', (text, blocks) => {
    expect(parseMarkdown(text)).toEqual(blocks)
  })
})

describe('pieces of a line', () => {
  // Addresses with `javascript:` or `file:` and local paths stay text as written. An address ends
  // at the first `)`, which leaves the second one of `alert(1))` as its own piece.
  test.each([
    ['3*5 s + 2*4 s = 23 s', ['3*5 s + 2*4 s = 23 s']],
    ['a **b *c* d** e', ['a ', 'bold:b *c* d', ' e']],
    ['*x* und `y*z*`', ['italic:x', ' und ', 'code:y*z*']],
    ['[Seite](https://a.de/b)', ['link:Seite>https://a.de/b']],
    ['[Post](mailto:a@b.de) snake_case_name', ['link:Post>mailto:a@b.de', ' snake_case_name']],
    ['[x](javascript:alert(1))', ['[x](javascript:alert(1)', ')']],
    ['[x](file:///etc/passwd) [y](/lokal)', ['[x](file:///etc/passwd)', ' ', '[y](/lokal)']],
  ])('%s', (line, pieces) => {
    const said = parseInline(line).map(({ kind, text, href }) =>
      kind === 'text' ? text : `${kind}:${text}${href ? `>${href}` : ''}`,
    )
    expect(said).toEqual(pieces)
  })
})
