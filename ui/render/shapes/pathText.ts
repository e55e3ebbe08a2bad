/*
 * Reads path text into segments with absolute points and writes them back, so that modifiers can
 * move points without knowing about commands. Parsing resolves relative commands and turns
 * horizontal and vertical ones into lines; writing rounds to two decimals. A segment carries its
 * own start, which the writer drops again because the segment before ends there.
 */
import { PATH_NUMBERS } from '@/common/graphics'
import type { Point } from '@/common/project'

export interface PathSegment {
  type: 'M' | 'L' | 'C' | 'Q' | 'Z'
  /** Absolute: start, control points, end; of a move only where it leads. */
  points: Point[]
}

/** Marks a path whose overlaps are holes; readers take it off and fill by the even-odd rule. */
const EVEN_ODD = ' __evenodd'

export const asEvenOdd = (path: string) => path + EVEN_ODD

/**
 * Take the mark off before parsing: the `v` in it would be read as a vertical line.
 */
export const withoutFillRule = (path: string): { path: string; isEvenOdd: boolean } =>
  path.endsWith(EVEN_ODD)
    ? { path: path.slice(0, -EVEN_ODD.length), isEvenOdd: true }
    : { path, isEvenOdd: false }

/**
 * Numbers may touch: `10-5` gives 10 and -5, `1.5.5` gives 1.5 and .5.
 */
const TOKEN = /[MLHVCSQTAZ]|[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi

export const tokensOf = (path: string): string[] => path.match(TOKEN) ?? []

export const isCommand = (token: string | undefined) => token !== undefined && /^[a-z]$/i.test(token)

/** Lines and curves of a path; smooth curves and arcs are left out. */
export function parsePathSegments(path: string): PathSegment[] {
  const tokens = tokensOf(path)
  const segments: PathSegment[] = []
  let at: Point = { x: 0, y: 0 }
  let start = at
  let letter = ''
  let index = 0
  while (index < tokens.length) {
    if (isCommand(tokens[index])) letter = tokens[index++]!
    else if (letter === '' || letter.toUpperCase() === 'Z') {
      // Z takes no numbers, so stray ones must be stepped over here, or the loop would stay on
      // them forever.
      index++
      continue
    }
    // A missing number becomes NaN. A letter found in its place isn't used up, so the next command
    // is still read.
    const command = letter.toUpperCase()
    const numbers: number[] = []
    while (numbers.length < PATH_NUMBERS[command]!)
      numbers.push(isCommand(tokens[index]) ? Number.NaN : Number(tokens[index++] ?? Number.NaN))
    // Fixed before anything is added: all points of a relative curve count from where the curve
    // starts.
    const base = letter === command ? { x: 0, y: 0 } : at
    const point = (i: number): Point => ({ x: numbers[i]! + base.x, y: numbers[i + 1]! + base.y })
    const add = (type: PathSegment['type'], ...points: Point[]) => {
      segments.push({ type, points })
      at = points.at(-1)!
    }
    if (command === 'M') {
      add('M', point(0))
      start = at
      // Further pairs after a move are lines: `M0 0 10 10` moves to 0,0 and draws to 10,10.
      letter = letter === 'M' ? 'L' : 'l'
    } else if (command === 'L') add('L', at, point(0))
    else if (command === 'H') add('L', at, { x: numbers[0]! + base.x, y: at.y })
    else if (command === 'V') add('L', at, { x: at.x, y: numbers[0]! + base.y })
    else if (command === 'C') add('C', at, point(0), point(2), point(4))
    else if (command === 'Q') add('Q', at, point(0), point(2))
    else if (command === 'Z') add('Z', at, start)
  }
  return segments
}

export const pair = ({ x, y }: Point) => `${x.toFixed(2)},${y.toFixed(2)}`

export const pointBetween = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
})

/**
 * Segments must follow on from each other: one that starts elsewhere needs a move before it, as
 * its own start isn't written.
 */
export const segmentsToPathData = (segments: readonly PathSegment[]): string =>
  segments
    .map(({ type, points }) =>
      type === 'Z' ? 'Z' : type + (type === 'M' ? points : points.slice(1)).map(pair).join(' '),
    )
    .join(' ')
    .trim()
