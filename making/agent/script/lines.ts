import { parseDrawAttributes } from './attributes'
import { numberIn, plain, type ScriptLine } from './lexer'

export type DrawToolName = 'add_shapes' | 'add_text' | 'add_image' | 'add_camera'
type Fields = Record<string, unknown>

/** What a line draws, before its scene has placed it in time. */
export interface Drawn {
  tool: DrawToolName
  fields: Fields
}

const SHAPES: Readonly<Record<string, string>> = {
  rect: 'rectangle',
  ellipse: 'ellipse',
  path: 'path',
  line: 'line',
}

const numbered = (names: readonly string[], tokens: readonly string[]): Fields =>
  Object.fromEntries(
    names.flatMap((name, index) => {
      const value = numberIn(tokens[index])
      return value === undefined ? [] : [[name, value]]
    }),
  )

const BOX = ['x', 'y', 'w', 'h']
const POINT = ['x', 'y']

/** "fill=red" or "x:0>50@0+1". */
const isAttribute = (token: string) => /^[a-z]+[=:]/i.test(token)
const KINDS = 'bg, rect, ellipse, path, line, text, image, camera, scene, repeat'

export function readDrawLine(
  { number, tokens }: ScriptLine,
  canvas: { width: number; height: number },
  errors: string[],
): Drawn | null {
  const refuse = (reason: string) => void errors.push(`line ${number}: ${reason}`)
  const [first = '', ...rest] = tokens
  const word = first.toLowerCase()
  /** Numbers at their places, and the settings behind them; who leaves numbers out begins with those earlier. */
  const placed = (names: readonly string[], from: number): Fields => {
    const numbers = rest.slice(from, from + names.length)
    const first = numbers.findIndex(isAttribute)
    const count = first < 0 ? names.length : first
    return {
      ...numbered(names, numbers.slice(0, count)),
      ...parseDrawAttributes(rest.slice(from + count), refuse),
    }
  }
  const name = plain(rest[0])
  if (word === 'bg') {
    const box = { x: 0, y: 0, w: canvas.width, h: canvas.height }
    const settings = parseDrawAttributes(rest.filter(isAttribute), refuse)
    const fill = isAttribute(rest[0] ?? '') ? {} : { fill: name }
    return {
      tool: 'add_shapes',
      fields: { name: 'Background', shapeType: 'rectangle', ...box, ...fill, ...settings },
    }
  }
  if (Object.hasOwn(SHAPES, word))
    return {
      tool: 'add_shapes',
      fields: { name, shapeType: SHAPES[word], ...placed(BOX, 1) },
    }
  if (word === 'text')
    return {
      tool: 'add_text',
      fields: { name, text: plain(rest[1]), ...placed(POINT, 2) },
    }
  if (word === 'image')
    return {
      tool: 'add_image',
      fields: { name, image: plain(rest[1]), ...placed(BOX, 2) },
    }
  if (word === 'camera') return { tool: 'add_camera', fields: placed(POINT, 0) }
  refuse(`unknown "${first}" (${KINDS})`)
  return null
}
