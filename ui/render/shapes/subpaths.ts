import { sum } from '@/common/basics'
import { parseSvgPathData, pathLength, svgPathData } from '@/common/graphics'
import { isCommand, tokensOf, withoutFillRule } from './pathText'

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

export const measurePathLength = (path: string): number =>
  Math.max(0.001, sum((parseSvgPathData(path) ?? []).map(pathLength)))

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
