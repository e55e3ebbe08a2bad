/*
 * Splits a paragraph into lines that fit the room given for each. The letters are first cut into
 * unbreakable segments, which are then placed greedily; a segment that fits no line is broken
 * between letters. Ranges are indexes into the items, follow one another without gaps, and keep
 * trailing spaces on the line they end.
 */
import { getOrMake, inRuns } from '@/common/basics'
import { splitWords } from '../../text/wordTimes'
import type { Advances } from './advances'
import type { TextItem } from './graphemes'

/** Letters from `start` up to `end`. */
export type LineRange = readonly [start: number, end: number]

/**
 * Keeps rounding errors in summed widths from breaking a line that fits exactly.
 */
const SLACK = 1e-9
const HYPHENS = /[-\u2010\u00ad]$/

/** Words with the spaces after them, and the parts of hyphenated ones. */
function segments(items: readonly TextItem[]): LineRange[] {
  const text = items.map((item) => item.text).join('')
  let end = 0
  const wordEnds = new Set(splitWords(text).map((part) => (end += part.length)))
  let letters = 0
  return inRuns([...items.keys()], (_, at) => {
    const [before, next] = [items[at - 1]!, items[at]!]
    letters += before.text.length
    if (next.isSpace) return true
    // Word ends count in string offsets, not items. Both neighbours must be non-space for the
    // regular expression, which treats a no-break space as space, so no break arises beside one.
    const isWordEnd = wordEnds.has(letters) && /^\S\S$/.test(text.slice(letters - 1, letters + 1))
    // Several hyphens in a row stay together, with the break after the last.
    return !(before.isSpace || isWordEnd || (HYPHENS.test(before.text) && !HYPHENS.test(next.text)))
  }).map((run) => [run[0]!, run.at(-1)! + 1])
}

/** Breaks a paragraph into lines; `roomOf` says how wide each of them may be. */
export function breakLines(
  items: readonly TextItem[],
  advances: Advances,
  tracking: number,
  roomOf: (line: number) => number,
): LineRange[] {
  // An empty paragraph still takes up a line.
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
    // Spaces are kept apart because they may hang over the edge: they count for what follows, not
    // for whether this segment fits.
    const spaces = advances.width(items.slice(from, to)) - visible
    while (from < to) {
      if (fits(end - start + (lastVisible - from), width + visible)) {
        end = to
        width += visible + spaces
        break
      }
      // Closes the line and tries the same segment again on an empty one.
      if (end > start) {
        close()
        continue
      }
      // Too long for any line: letter by letter, at least one on each.
      let taken = from + 1
      let wide = letterWidth(from)
      while (taken < lastVisible && fits(taken - from + 1, wide + letterWidth(taken)))
        wide += letterWidth(taken++)
      // Reached when the rest fits letter by letter or is a single letter wider than the room; the
      // line stays open for what follows.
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
