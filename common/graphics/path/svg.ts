/*
 * Turns SVG path data into paths of cubic curves and back. The text is cut into tokens, the tokens
 * into one run for each subpath, and a pen draws the commands of a run one by one. Quadratic
 * curves and arcs become cubic on the way, so writing gets by with M, L, C and Z. Each run has a
 * fresh pen, which is why a relative move is made absolute beforehand. One run that makes no sense
 * refuses the whole text.
 */
import type { BezierPath, Vec2 } from '../model/types'
import { arcSegments } from './arc'
import { isStraight, pathSegments } from './segments'
import { add, mix, subtract, times } from './vector'

/** From the first blank on: to begin anew at each of a million would take minutes. */
const EVEN_ODD = /(?<!\s)\s*__evenodd\s*$/
/**
 * How many numbers a command takes in one round. It is also the list of known commands: a letter
 * without an entry is refused.
 */
export const PATH_NUMBERS: Readonly<Record<string, number>> = {
  M: 2,
  L: 2,
  H: 1,
  V: 1,
  C: 6,
  S: 4,
  Q: 4,
  T: 2,
  A: 7,
  Z: 0,
}

const isLetter = (token: string | undefined) => token !== undefined && /^[a-z]$/i.test(token)

/**
 * The lists must grow and shrink together, one entry in each for a vertex, with handles relative
 * to it.
 */
interface Draft {
  vertices: Vec2[]
  inTangents: Vec2[]
  outTangents: Vec2[]
  closed: boolean
}

/** Draws one command after the other into a path. */
class SubpathPen {
  readonly path: Draft = { vertices: [], inTangents: [], outTangents: [], closed: false }
  /** Last control point, for the commands that mirror it. */
  private cubic: Vec2 | null = null
  /**
   * Kept apart from the cubic one, so that T does not mirror a point left by C, nor S one left by
   * Q.
   */
  private quadratic: Vec2 | null = null

  /**
   * The origin stands in before the first vertex, which makes a leading "m" absolute.
   */
  get at(): Vec2 {
    return this.path.vertices.at(-1) ?? [0, 0]
  }

  /**
   * The way out starts without a handle; curve() sets it if a curve follows.
   */
  private corner(point: Vec2, inTangent: Vec2 = [0, 0]) {
    this.path.vertices.push(point)
    this.path.inTangents.push(inTangent)
    this.path.outTangents.push([0, 0])
  }

  private curve(a: Vec2, b: Vec2, to: Vec2) {
    // This handle belongs to the vertex where the curve starts, so it must be set before corner()
    // adds the next one.
    this.path.outTangents[this.path.vertices.length - 1] = subtract(a, this.at)
    this.corner(to, subtract(b, to))
  }

  /**
   * Without a point to mirror, the control point falls on the current vertex.
   */
  private mirrored = (point: Vec2 | null): Vec2 => (point ? subtract(times(this.at, 2), point) : this.at)

  draw(letter: string, n: readonly number[]) {
    const command = letter.toUpperCase()
    // Taken before anything is drawn, so all points of a relative command count from where it
    // began.
    const base: Vec2 = letter === command ? [0, 0] : this.at
    const point = (index: number): Vec2 => add([n[index]!, n[index + 1]!], base)
    // The old control points are read and then cleared, so a command of another kind in between
    // ends the mirroring.
    const { cubic, quadratic } = this
    this.cubic = null
    this.quadratic = null
    switch (command) {
      case 'M':
      case 'L':
        return this.corner(point(0))
      case 'H':
        return this.corner([n[0]! + base[0], this.at[1]])
      case 'V':
        return this.corner([this.at[0], n[0]! + base[1]])
      case 'C':
        this.cubic = point(2)
        return this.curve(point(0), point(2), point(4))
      case 'S':
        this.cubic = point(0)
        return this.curve(this.mirrored(cubic), point(0), point(2))
      case 'Q':
      case 'T': {
        const control = command === 'Q' ? point(0) : this.mirrored(quadratic)
        const to = point(command === 'Q' ? 2 : 0)
        // T mirrors the quadratic point itself, not the cubic ones derived from it.
        this.quadratic = control
        // Two thirds of the way to the quadratic point give the same curve as a cubic: from 0 0
        // over 3 6 to 6 0 the control points are 2 4 and 4 4.
        return this.curve(mix(this.at, control, 2 / 3), mix(to, control, 2 / 3), to)
      }
      case 'A': {
        const [rx, ry, rotation, large, sweep] = n as [number, number, number, number, number]
        const arc = { rx, ry, rotation, large: large !== 0, sweep: sweep !== 0 }
        // An arc may become several curves, or none when it ends where it starts.
        for (const [, a, b, to] of arcSegments(this.at, point(5), arc)) this.curve(a, b, to)
        return
      }
      case 'Z':
        this.path.closed = true
    }
  }

  /** Many programs repeat the first point before they close. */
  finish(): BezierPath {
    const { vertices, inTangents, outTangents, closed } = this.path
    const first = vertices[0]!
    const last = vertices.at(-1)!
    // The small tolerance absorbs the rounding left by summed relative steps.
    const repeats = Math.abs(first[0] - last[0]) <= 1e-9 && Math.abs(first[1] - last[1]) <= 1e-9
    if (closed && vertices.length > 1 && repeats) {
      vertices.pop()
      outTangents.pop()
      // The last curve now ends at the first vertex, which therefore takes over the handle of the
      // dropped one.
      inTangents[0] = inTangents.pop()!
    }
    return this.path
  }
}

/**
 * The letter stays in force while numbers follow, so "L10 0 10 10" draws two lines.
 */
function parseSubpath(tokens: readonly string[]): BezierPath | null {
  const pen = new SubpathPen()
  let letter = ''
  let index = 0
  while (index < tokens.length) {
    if (isLetter(tokens[index])) {
      letter = tokens[index++]!
      const isFirst = index === 1
      // The index has already moved on, so 1 means the first token: M has to stand there and
      // nowhere else.
      if ((letter.toUpperCase() === 'M') !== isFirst) return null
    } else if (letter === '') return null
    const count = PATH_NUMBERS[letter.toUpperCase()]
    // Also keeps the loop finite: Z takes no numbers, so a number after it would not move the
    // index.
    if (count === undefined || pen.path.closed) return null
    const numbers = tokens.slice(index, index + count)
    if (numbers.length < count || numbers.some((token) => isLetter(token) || !Number.isFinite(Number(token))))
      return null
    pen.draw(letter, numbers.map(Number))
    index += count
    // Further pairs after a move are lines.
    if (letter === 'M') letter = 'L'
    if (letter === 'm') letter = 'l'
  }
  return pen.path.vertices.length > 0 ? pen.finish() : null
}

/** The flags of an arc may be written without a gap: "a1 1 0 01 5 5". */
function tokensOf(text: string): string[] {
  const tokens: string[] = []
  // A letter, a number or any other single character, so there is a match wherever a gap has
  // ended. "10-5" gives two numbers; a stray character is refused later.
  const syntax = /[a-z]|[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?|[^\s,]/giy
  const gap = /[\s,]*/y
  let letter = ''
  let place = 0
  let at = 0
  while (at < text.length) {
    gap.lastIndex = at
    gap.test(text)
    at = gap.lastIndex
    if (at >= text.length) break
    // Fourth and fifth of seven numbers are flags of one digit; otherwise "01" would be read as a
    // single number.
    const isFlag = letter === 'A' && [3, 4].includes(place % 7) && /[01]/.test(text[at]!)
    syntax.lastIndex = at
    const token = isFlag ? text[at]! : syntax.exec(text)![0]
    at += token.length
    if (isLetter(token)) {
      letter = token.toUpperCase()
      place = 0
    } else place++
    tokens.push(token)
  }
  return tokens
}

/** SVG path data as one path for each subpath; none when a part of it makes no sense. */
export function parseSvgPathData(text: unknown): BezierPath[] | null {
  if (typeof text !== 'string') return null
  const tokens = tokensOf(text.replace(EVEN_ODD, ''))
  const starts = tokens.flatMap((token, index) => (token === 'M' || token === 'm' ? index : []))
  // The first cut stays at 0, so anything before the first M reaches the parser and is refused.
  const cuts = starts.length > 1 ? [0, ...starts.slice(1)] : [0]
  const paths: BezierPath[] = []
  for (const [index, start] of cuts.entries()) {
    const part = tokens.slice(start, cuts[index + 1])
    const previous = paths.at(-1)
    if (previous && part[0] === 'm') {
      // After closing, the current point is back at the start of the subpath.
      const [x, y] = previous.closed ? previous.vertices[0]! : previous.vertices.at(-1)!
      // Missing numbers turn into "NaN" here, which the parser refuses.
      part.splice(0, 3, 'M', String(x + Number(part[1])), String(y + Number(part[2])))
      // The pairs that follow were relative and would become absolute after the new M. "M1 1 m2 2
      // 3 3" turns into M 3 3 l 3 3 and ends at 6 6.
      if (part.length > 3 && !isLetter(part[3])) part.splice(3, 0, 'l')
    }
    const path = parseSubpath(part)
    if (!path) return null
    paths.push(path)
  }
  return paths
}

/**
 * Four decimals, so writing is exact only up to that.
 */
const short = (value: number) => String(Math.round(value * 1e4) / 1e4)
const pair = ([x, y]: Vec2) => `${short(x)} ${short(y)}`

/** The inverse of `parseSvgPathData` for one path. */
export function svgPathData(path: BezierPath): string {
  const first = path.vertices[0]
  if (!first) return ''
  const segments = pathSegments(path)
  const parts = segments.map((segment, index) => {
    // Closing draws a straight last side by itself.
    if (isStraight(segment)) return path.closed && index === segments.length - 1 ? '' : `L${pair(segment[3])}`
    // A curved closing side is written in full and repeats the first point; finish() folds it back
    // on reading.
    return `C${pair(segment[1])} ${pair(segment[2])} ${pair(segment[3])}`
  })
  return `M${pair(first)}${parts.join('')}${path.closed ? 'Z' : ''}`
}
