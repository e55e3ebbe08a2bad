import { parseSvgPathData, svgPathData } from '@/common/graphics'
import type { Point } from '@/common/project'
import { isCommand, parsePathSegments, tokensOf, withoutFillRule } from './pathText'

/** The pieces of a path, each from its own move on. */
export function splitSubpaths(path: string): string[] {
  const subpaths: string[][] = []
  const tokens = tokensOf(path)
  // A relative move starts where the piece before it ended, so such pieces can't stand alone.
  const whole = tokens.includes('m', 1) ? parseSvgPathData(path) : null
  if (whole) return whole.map(svgPathData)
  for (const token of tokens) {
    const isMove = isCommand(token) && token.toUpperCase() === 'M'
    if (isMove || !subpaths.length) subpaths.push([])
    subpaths.at(-1)!.push(token)
  }
  return subpaths.length ? subpaths.map((tokens) => tokens.join(' ')) : [path]
}

const CHORDS = { C: 16, Q: 8 } as const

function curveLength(points: readonly Point[], chords: number): number {
  const [from, a, b, c] = points as [Point, Point, Point, Point?]
  const pointAt = (u: number): Point => {
    const v = 1 - u
    const weights = c ? [v ** 3, 3 * v * v * u, 3 * v * u * u, u ** 3] : [v * v, 2 * v * u, u * u]
    const list = c ? [from, a, b, c] : [from, a, b]
    return list.reduce((sum, { x, y }, i) => ({ x: sum.x + x * weights[i]!, y: sum.y + y * weights[i]! }), {
      x: 0,
      y: 0,
    })
  }
  let length = 0
  let last = from
  for (let i = 1; i <= chords; i++) {
    const next = pointAt(i / chords)
    length += Math.hypot(next.x - last.x, next.y - last.y)
    last = next
  }
  return length
}

export function measurePathLength(path: string): number {
  const length = parsePathSegments(path).reduce((sum, { type, points }) => {
    if (type === 'M') return sum
    if (type === 'C' || type === 'Q') return sum + curveLength(points, CHORDS[type])
    const [from, to] = points as [Point, Point]
    return sum + Math.hypot(to.x - from.x, to.y - from.y)
  }, 0)
  return Math.max(0.001, length)
}

/** The dash that shows one part of a line: percent of its length, and degrees of a whole way round. */
const trimDash = (length: number, start: number, end: number, offset: number) => ({
  dashArray: `${(length * Math.max(0, end - start)) / 100} ${length}`,
  dashOffset: -((length * start) / 100) + (length * offset) / 360,
})

/** Trims every subpath by itself. */
export const trimPathDashes = (path: string, start: number, end: number, offset: number) =>
  splitSubpaths(withoutFillRule(path).path).map((d) => {
    const length = measurePathLength(d)
    return { d, length, ...trimDash(length, start, end, offset) }
  })
