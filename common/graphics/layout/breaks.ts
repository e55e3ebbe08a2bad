import { getOrMake } from '@/common/basics'
import type { Advances } from './advances'
import type { TextItem } from './graphemes'

/** Letters from `start` up to `end`. */
export type LineRange = readonly [start: number, end: number]

const SLACK = 1e-9
const HYPHENS = /[-\u2010\u00ad]$/

/** Words with the spaces after them, and the parts of hyphenated ones. */
function segments(items: readonly TextItem[]): LineRange[] {
  const found: LineRange[] = []
  let start = 0
  for (let i = 1; i <= items.length; i++) {
    const before = items[i - 1]!
    const next = items[i]
    const mayBreak =
      !next ||
      (before.isSpace && !next.isSpace) ||
      (HYPHENS.test(before.text) && !next.isSpace && !HYPHENS.test(next.text))
    if (!mayBreak) continue
    found.push([start, i])
    start = i
  }
  return found
}

/** Breaks a paragraph into lines; `roomOf` says how wide each of them may be. */
export function breakLines(
  items: readonly TextItem[],
  advances: Advances,
  tracking: number,
  roomOf: (line: number) => number,
): LineRange[] {
  if (items.length === 0) return [[0, 0]]
  const lines: LineRange[] = []
  let start = 0
  let end = 0
  let width = 0
  const fits = (count: number, wide: number) =>
    count === 0 || wide + (count - 1) * tracking <= roomOf(lines.length) + SLACK
  const close = () => {
    lines.push([start, end])
    start = end
    width = 0
  }
  const single = new Map<number, number>()
  const letterWidth = (index: number) => getOrMake(single, index, () => advances.width([items[index]!]))

  for (let [from, to] of segments(items)) {
    let lastVisible = to
    while (lastVisible > from && items[lastVisible - 1]!.isSpace) lastVisible--
    let visible = advances.width(items.slice(from, lastVisible))
    const spaces = advances.width(items.slice(from, to)) - visible
    while (from < to) {
      if (fits(end - start + (lastVisible - from), width + visible)) {
        end = to
        width += visible + spaces
        break
      }
      if (end > start) {
        close()
        continue
      }
      // Too long for any line: letter by letter, at least one on each.
      let taken = from + 1
      let wide = letterWidth(from)
      while (taken < lastVisible && fits(taken - from + 1, wide + letterWidth(taken)))
        wide += letterWidth(taken++)
      if (taken >= lastVisible) {
        end = to
        width = wide + spaces
        break
      }
      end = taken
      close()
      from = taken
      visible = 0
      for (let i = taken; i < lastVisible; i++) visible += letterWidth(i)
    }
  }
  if (end > start) close()
  return lines
}
