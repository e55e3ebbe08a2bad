/*
 * Turns one line of a drawing script into the tool that draws it and the fields for that tool. The
 * first word chooses the kind; behind it come a name, for texts and images the content, then
 * numbers at fixed places and settings. A missing name is filled in first, so that the places
 * behind it are the same for all lines of a kind. Times stay as the line gives them, for the scene
 * isn't known here.
 */
import { SHAPE_TYPES } from '@/common/project'
import { parseDrawAttributes } from './attributes'
import { numberIn, plain, type ScriptLine } from './lexer'

export type DrawToolName = 'add_shapes' | 'add_text' | 'add_image' | 'add_camera'
type Fields = Record<string, unknown>

/** What a line draws, before its scene has placed it in time. */
export interface Drawn {
  tool: DrawToolName
  fields: Fields
}

const SHAPES: Readonly<Record<string, keyof typeof SHAPE_TYPES>> = {
  rect: 'rectangle',
  ellipse: 'ellipse',
  path: 'path',
  line: 'line',
}

/**
 * Pairs names with tokens by their place; names beyond the last token are left out, and a token
 * that is no number stays as text.
 */
const numbered = (names: readonly string[], tokens: readonly string[]): Fields =>
  Object.fromEntries(
    names
      .slice(0, tokens.length)
      .map((name, index) => [name, numberIn(tokens[index]) ?? plain(tokens[index])]),
  )

const BOX = ['x', 'y', 'w', 'h']
const POINT = ['x', 'y']

/** "fill=red" or "x:0>50@0+1". */
const isAttribute = (token: string) => /^[a-z]+[=:]/i.test(token)

/** Whether a line goes on with its places where the last of its words belongs: it has no name. */
function isNameless(tokens: readonly string[], places: readonly string[]): boolean {
  // Counts the numbers at the front. "rect 0 0 100 50 fill=red" has 4, just as many as a box
  // needs, so none of them is a name; in "rect 1 0 0 100 50" there are 5, and the first is the
  // name. A number in quotes ends the count and so can be a name.
  const end = tokens.findIndex((token) => token.startsWith('"') || numberIn(token) === undefined)
  return isAttribute(tokens[0] ?? '') || (end < 0 ? tokens.length : end) === places.length
}

const KINDS = 'bg, rect, ellipse, path, line, text, image, camera, scene, repeat'

export function readDrawLine(
  { number, tokens }: ScriptLine,
  canvas: { width: number; height: number },
  errors: string[],
): Drawn | null {
  const refuse = (reason: string) => void errors.push(`line ${number}: ${reason}`)
  const [first = '', ...given] = tokens
  const word = first.toLowerCase()
  const isShape = Object.hasOwn(SHAPES, word)
  const isNamed = !(
    (isShape && isNameless(given, BOX)) ||
    (word === 'text' && isNameless(given.slice(1), POINT)) ||
    (word === 'image' && isNameless(given.slice(1), BOX))
  )
  // The name stands at place 0 from here on. A shape borrows that of its type, a text or image its
  // own content: "Hi" 10 20 becomes "Hi" "Hi" 10 20.
  const rest = isNamed ? given : [isShape ? SHAPE_TYPES[SHAPES[word]!].name : given[0]!, ...given]
  /** Numbers at their places, and the settings behind them; who leaves numbers out begins with those earlier. */
  const placed = (names: readonly string[], from: number): Fields => {
    const numbers = rest.slice(from, from + names.length)
    const first = numbers.findIndex(isAttribute)
    // In "rect Box 10 20 fill=red" the first setting is at 2, so only x and y are read and the
    // settings begin right behind them; w and h stay absent.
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
    // If the line begins with a setting there is no colour word to take. Settings are spread last
    // below, so a "fill=" or "x=" wins over the word and the canvas box.
    const fill = isAttribute(rest[0] ?? '') ? {} : { fill: name }
    return {
      tool: 'add_shapes',
      fields: { name: 'Background', shapeType: 'rectangle', ...box, ...fill, ...settings },
    }
  }
  if (isShape)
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
  // A camera has no name, so its places begin at 0.
  if (word === 'camera') return { tool: 'add_camera', fields: placed(POINT, 0) }
  refuse(`unknown "${first}" (${KINDS})`)
  return null
}
