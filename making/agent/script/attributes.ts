/*
 * Reads the settings at the end of a drawing line into the fields of a tool call. Each token is
 * tried as a move, then as a single word, then as key=value, where a table picks the reader for
 * the key. Compound values such as strokes, shadows and gradients have their parts between
 * slashes. A token that fits nothing is reported through the given callback, and reading goes on
 * with the next.
 */
import { byWord, filterValues, lookUp, mapValues } from '@/common/basics'
import { moveNamed } from '../shapes/tables'
import { numberIn, plain } from './lexer'

type Fields = Record<string, unknown>

const MOVE =
  /^([a-z]+):(-?[\d.,]+)(?:px|%|°)?>(-?[\d.,]+)(?:px|%|°)?@(-?[\d.,]+)s?\+([\d.,]+)s?(?::([a-z-]+))?$/i

const DRAW_EASING_ALIASES = byWord({
  linear: 'lin linear',
  'ease-in': 'in',
  'ease-out': 'out',
  'ease-in-out': 'inout io',
})

/**
 * Null means that the token is no move and may still be something else. An easing without an alias
 * passes as written, and a missing one becomes ease-in-out.
 */
function readMove(token: string): Fields | null {
  const [, property, from, to, start, duration, easing] = MOVE.exec(token) ?? []
  if (!property) return null
  const numbers = { from, to, start, duration }
  return {
    property: moveNamed(property),
    ...mapValues(numbers, (text) => numberIn(text)),
    easing: easing ? (lookUp(DRAW_EASING_ALIASES, easing.toLowerCase()) ?? easing) : 'ease-in-out',
  }
}

/**
 * Drops what the line left out, so that "red//round" gives a stroke with a colour and a cap but no
 * width at all.
 */
const filled = (fields: Fields) => filterValues(fields, (value) => value !== undefined && value !== '')

const parts = (text: string) => text.split('/')
const names = (text: string) =>
  text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

function readStroke(text: string): Fields {
  const [color, width, lineCap] = parts(text)
  return { stroke: filled({ color, width: numberIn(width), lineCap }) }
}

/**
 * Parts left out get defaults: "black//4" has an opacity of 30, an offsetX of 4, an offsetY of 0
 * and a blur of 10.
 */
function readShadow(text: string): Fields {
  const [color, opacity, offsetX, offsetY, blur] = parts(text)
  return {
    shadow: {
      color,
      opacity: numberIn(opacity) ?? 30,
      offsetX: numberIn(offsetX) ?? 0,
      offsetY: numberIn(offsetY) ?? 0,
      blur: numberIn(blur) ?? 10,
    },
  }
}

/**
 * The type stands first and the stops last, with settings between them if there are any.
 * "linear/45/red,blue@100%" has an angle of 45, red at 0 and blue at 100; without the 45 the angle
 * is 90.
 */
function readGradient(text: string): Fields {
  const [type = '', ...rest] = parts(text)
  const stops = rest.pop() ?? ''
  const [settings = ''] = rest
  // "50,50,70" places a radial gradient by cx, cy and r; with fewer than two numbers it gets no
  // place.
  const [cx, cy, r] = settings.split(',').map(numberIn)
  // A single number is the angle that only straight ones have.
  const isPlaced = cy !== undefined
  return {
    gradient: {
      type,
      stops: names(stops).map((stop) => {
        const [color, offset] = stop.split('@')
        return { color, offset: numberIn(offset?.replace('%', '')) ?? 0 }
      }),
      ...(type === 'radial' ? isPlaced && filled({ cx, cy, r }) : { angle: numberIn(settings) ?? 90 }),
    },
  }
}

/**
 * A weight or size that is 0 or no number is left out, so "/700" sets the weight alone.
 */
function readFont(text: string): Fields {
  const [fontFamily, weight, size] = parts(text)
  return filled({
    fontFamily,
    fontWeight: numberIn(weight) || undefined,
    fontSize: numberIn(size) || undefined,
  })
}

/** Words that come one after the other: "H|He|Hey/0.1", or "Go@0|Now@2". */
function readTyping(token: string): Fields {
  const value = token.slice(token.indexOf('=') + 1)
  const slash = value.lastIndexOf('/')
  // A slash before the last quote belongs to the text: "a/b" in quotes has no step, while
  // "a|b"/0.1 has one of 0.1.
  const hasStep = slash > value.lastIndexOf('"') && slash >= 0
  const step = (hasStep ? numberIn(value.slice(slash + 1)) : undefined) ?? 0.05
  const words = plain(hasStep ? value.slice(0, slash) : value).split('|')
  return {
    text_over_time: words.map((word, index) => {
      // An "@" at the very beginning is part of the word. Without a readable time behind it, the
      // word is placed by its index: with a step of 0.1 the fourth comes at 0.3, which toFixed
      // keeps from being 0.30000000000000004.
      const at = word.lastIndexOf('@')
      const time = at > 0 ? numberIn(word.slice(at + 1)) : undefined
      return time === undefined
        ? { at: Number((index * step).toFixed(3)), text: word }
        : { at: time, text: word.slice(0, at) }
    }),
  }
}

/**
 * A value that is no number is passed on as its text instead of being lost.
 */
const number =
  (name: string) =>
  (text: string): Fields => ({ [name]: numberIn(text) ?? text })
const text =
  (name: string) =>
  (value: string): Fields => ({ [name]: value })

const KEYS: Readonly<Record<string, (value: string, token: string) => Fields>> = {
  r: number('roundness'),
  fill: text('fill'),
  stroke: readStroke,
  shadow: readShadow,
  grad: readGradient,
  blur: number('blur'),
  op: number('opacity'),
  opacity: number('opacity'),
  rot: number('rotation'),
  rotation: number('rotation'),
  at: number('start'),
  len: number('duration'),
  blend: text('blendMode'),
  // "true" and "on" give true; other values are read as a number.
  mb: (value) => ({ motionBlur: ['true', 'on'].includes(value.toLowerCase()) || numberIn(value) }),
  d: text('pathData'),
  font: readFont,
  color: text('color'),
  align: text('textAlign'),
  ls: number('letterSpacing'),
  // Takes the whole token, because the value has already lost the quotes that readTyping goes by.
  type: (_, token) => readTyping(token),
  layers: (value) => ({ layers: names(value) }),
  except: (value) => ({ except: names(value) }),
}

const WORDS: Readonly<Record<string, Fields>> = { top: { onTop: true }, italic: { fontStyle: 'italic' } }

/** What stands behind the fixed places of a line: moves, settings and single words. */
export function parseDrawAttributes(tokens: readonly string[], refuse: (reason: string) => void): Fields {
  const fields: Fields = {}
  const animations: Fields[] = []
  for (const token of tokens) {
    const move = readMove(token)
    // Only the first "=" divides, so a value may hold more of them.
    const equals = token.indexOf('=')
    if (move) animations.push(move)
    else if (Object.hasOwn(WORDS, token)) Object.assign(fields, WORDS[token])
    else if (equals < 0) refuse(`"${token}" is not key=value or a move`)
    else {
      const key = token.slice(0, equals)
      const value = plain(token.slice(equals + 1))
      const read = lookUp(KEYS, key)
      // A key that the table lacks keeps its own name. When a key comes twice, the later one
      // replaces the earlier one whole.
      Object.assign(fields, read ? read(value, token) : { [key]: numberIn(value) ?? value })
    }
  }
  return animations.length > 0 ? { ...fields, animations } : fields
}
