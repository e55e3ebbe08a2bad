/*
 * Keeps the part of the paths between two percentages, either of each path alone or of all laid
 * end to end. For the latter, the range becomes one or two spans on the summed length, and each
 * path keeps what falls on its own stretch.
 */
import { pathLength } from '../path/segments'
import { trimSinglePath } from '../path/trim'
import { isWellFormed, type PathOperator } from './types'

const SLACK = 1e-9

/** Keeps a part of each path, or of all of them as one long line. */
export const trim: PathOperator = (paths, params) => {
  const start = params.number('start', 0)
  const end = params.number('end', 100)
  const offset = params.number('offset', 0)
  if (start === 0 && end === 100 && offset === 0) return paths.map((path) => [path])
  const isOneLine =
    params.text('mode', 'simultaneous') === 'individually' && paths.filter(isWellFormed).length > 1
  if (!isOneLine)
    return paths.map((path) => (isWellFormed(path) ? trimSinglePath(path, start, end, offset) : []))

  const lengths = paths.map((path) => (isWellFormed(path) ? pathLength(path) : 0))
  const total = lengths.reduce((sum, length) => sum + length, 0)
  const share = Math.min(1, Math.abs(end - start) / 100)
  if (!(total > 0) || !(share > 0)) return paths.map(() => [])
  // The offset is in degrees, and whole turns drop out: start 80 with offset 90 makes 1.05, so the
  // part begins at 5% of the total.
  const first = Math.min(start, end) / 100 + offset / 360
  const begin = (first - Math.floor(first)) * total
  const finish = begin + share * total
  // A part that runs past the end goes on at the beginning: from 80 to 130 of 100 becomes 80 to
  // 100 and 0 to 30.
  const spans =
    finish <= total + SLACK
      ? [[begin, Math.min(total, finish)]]
      : [
          [begin, total],
          [0, finish - total],
        ]
  let at = 0
  return paths.map((path, index) => {
    const from = at
    const length = lengths[index]!
    at += length
    return spans.flatMap(([low, high]) => {
      const cut = [Math.max(low!, from), Math.min(high!, from + length)]
      // This also skips paths without length, which would divide by zero below.
      if (!(cut[1]! > cut[0]!)) return []
      const [a, b] = cut.map((place) => ((place - from) / length) * 100)
      return a === 0 && b === 100 ? [path] : trimSinglePath(path, a!, b!, 0)
    })
  })
}
