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
const KINDS = 'bg, rect, ellipse, path, line, text, image, camera, scene, repeat'

export function readDrawLine(
  { number, tokens }: ScriptLine,
  canvas: { width: number; height: number },
  errors: string[],
): Drawn | null {
  const refuse = (reason: string) => void errors.push(`line ${number}: ${reason}`)
  const [first = '', ...rest] = tokens
  const word = first.toLowerCase()
  const attributes = (from: number) => parseDrawAttributes(rest.slice(from), refuse)
  const name = plain(rest[0])
  if (word === 'bg') {
    const box = { x: 0, y: 0, w: canvas.width, h: canvas.height }
    return { tool: 'add_shapes', fields: { name: 'Background', shapeType: 'rectangle', ...box, fill: name } }
  }
  if (Object.hasOwn(SHAPES, word))
    return {
      tool: 'add_shapes',
      fields: { name, shapeType: SHAPES[word], ...numbered(BOX, rest.slice(1)), ...attributes(5) },
    }
  if (word === 'text')
    return {
      tool: 'add_text',
      fields: { name, text: plain(rest[1]), ...numbered(['x', 'y'], rest.slice(2)), ...attributes(4) },
    }
  if (word === 'image')
    return {
      tool: 'add_image',
      fields: { name, image: plain(rest[1]), ...numbered(BOX, rest.slice(2)), ...attributes(6) },
    }
  if (word === 'camera')
    return { tool: 'add_camera', fields: { ...numbered(['x', 'y'], rest), ...attributes(2) } }
  refuse(`unknown "${first}" (${KINDS})`)
  return null
}
