import { clamp, isNumber, isRecord } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { inOwnTime, lengthUntil } from '../moves/course'
import { isGiven, plain } from '../tools/input'
import { normalizeShapeAnimations, type ShapeAnimation } from './animation'
import { normalizeShapeColor, readPaint } from './color'
import { readGradient, type ShapeGradient } from './gradient'
import {
  type MoveProperty,
  SHAPE_BLEND_MODES,
  SHAPE_DEFAULT_FILLS,
  SHAPE_KIND_ALIASES,
  SHAPE_KINDS,
  type ShapeKind,
} from './tables'

interface ShapeStroke {
  color: string
  width: number
  lineCap?: string
}

/** A shape as its box on the canvas, in pixels from the top left. */
export interface ShapeSpec {
  shapeType: ShapeKind
  x: number
  y: number
  w: number
  h: number
  /** "#rrggbb" or "none". */
  fill: string
  /** Percent, where the fill says it. */
  fillOpacity?: number
  stroke: ShapeStroke | null
  points: number
  innerRatio: number
  roundness: number
  pathData: string
  opacity: number
  rotation: number
  start: number
  duration: number
  name: string
  blendMode: string
  gradient: ShapeGradient | null
  animations: ShapeAnimation[]
}

type Input = Record<string, unknown>

export const ROUNDNESS_NAMES = [
  'roundness',
  'rx',
  'ry',
  'cornerRadius',
  'corner_radius',
  'radius',
  'corner',
] as const

const SHORTEST = 1 / 30
const LONGEST_PATH = 20_000
export const LINE_STROKE: ShapeStroke = { color: '#ffffff', width: 4 }
const CAPS: Readonly<Record<string, string>> = {
  butt: 'butt',
  flat: 'butt',
  round: 'round',
  square: 'square',
}

const numberOr = (value: unknown, fallback: number) => (isNumber(value) ? value : fallback)

/** Ends the check of a description; its message says why. */
class Refusal extends Error {}

const givenKind = ({ shapeType, type, shape, kind }: Input) => shapeType ?? type ?? shape ?? kind

function kindOf(input: Input): ShapeKind {
  const given = givenKind(input)
  const kinds = SHAPE_KINDS.join(', ')
  if (given === undefined || given === null)
    throw new Refusal(
      `the field "shapeType" is missing — put the kind of shape in "shapeType" (one of: ${kinds}).`,
    )
  const name = plain(given)
  if (!Object.hasOwn(SHAPE_KIND_ALIASES, name))
    throw new Refusal(`shapeType "${given}" is not a shape kind. Use one of: ${kinds}.`)
  return SHAPE_KIND_ALIASES[name]!
}

const NO_COLOR = new Set(['none', 'transparent'])

/** A line has no area: a colour that is given for one is that of its stroke. */
export function withLineColor(input: Input): Input {
  const { fill, stroke, strokeColor, strokeWidth, ...others } = input
  if (!isGiven(fill) || isRecord(fill) || NO_COLOR.has(plain(fill))) return input
  const own = stroke ?? {
    ...(isGiven(strokeColor) && { color: strokeColor }),
    ...(isGiven(strokeWidth) && { width: strokeWidth }),
  }
  return { ...others, stroke: isRecord(own) ? { color: fill, ...own } : own }
}

function strokeOf(kind: ShapeKind, { stroke: whole, strokeColor, strokeWidth }: Input): ShapeStroke | null {
  const isSplit = strokeColor !== undefined || strokeWidth !== undefined
  const given = whole ?? (isSplit ? { color: strokeColor, width: strokeWidth } : whole)
  const usual = kind === 'line' ? LINE_STROKE : null
  const own = typeof given === 'string' ? { color: given } : given
  const stroke: Input | null = isRecord(own) ? { width: strokeWidth, ...own } : null
  if (!stroke || NO_COLOR.has(plain(stroke.color)) || stroke.width === 0) return usual
  const color = stroke.color === undefined ? '#ffffff' : normalizeShapeColor(stroke.color)
  if (!color) throw new Refusal('stroke.color ist keine Hex-Farbe.')
  const cap = CAPS[plain(stroke.lineCap ?? stroke.cap ?? stroke.linecap)]
  return { color, width: Math.max(0, numberOr(stroke.width, 4)), ...(cap && { lineCap: cap }) }
}

function fillOf(kind: ShapeKind, { fill }: Input, isOutlined: boolean): string {
  // An outline that shows is enough to see; without one the shape would be invisible.
  if (fill === undefined) return isOutlined ? 'none' : SHAPE_DEFAULT_FILLS[kind]
  if (isRecord(fill)) return SHAPE_DEFAULT_FILLS[kind]
  if (fill === null || fill === '' || plain(fill) === 'none') return 'none'
  const color = readPaint(fill)?.color
  if (!color) throw new Refusal(`fill "${fill}" ist keine Hex-Farbe (#rrggbb) oder "none".`)
  return color
}

export const roundnessIn = (input: Input) => ROUNDNESS_NAMES.map((name) => input[name]).find(isNumber)

/** A circle has no corners: whatever name tells their radius means its own. */
export function withRadius(kind: ShapeKind, input: Input): Input {
  const radius = (kind === 'ellipse' && roundnessIn(input)) || 0
  return radius > 0 ? { w: 2 * radius, h: 2 * radius, ...input } : input
}

function boxOf(kind: ShapeKind, input: Input, canvas: Partial<Size>) {
  const size = (value: unknown, usual: number) =>
    kind === 'line' ? numberOr(value, usual) : Math.max(1, Math.abs(numberOr(value, usual)))
  const w = size(input.w, 200)
  const h = size(input.h, kind === 'line' ? 0 : 200)
  const x = numberOr(input.x, ((canvas.width || 1920) - w) / 2)
  const y = numberOr(input.y, ((canvas.height || 1080) - h) / 2)
  return { x, y, w, h }
}

function pathOf(kind: ShapeKind, { pathData }: Input): string {
  if (kind !== 'path') return ''
  const path = typeof pathData === 'string' ? pathData.trim().slice(0, LONGEST_PATH) : ''
  if (!path) throw new Refusal('ein Pfad braucht "pathData" (SVG-Pfad, um 0,0 zentriert).')
  return path
}

function readSpec(
  given: Input,
  canvas: Partial<Size>,
  length: number,
  label: string,
  messages: string[],
): ShapeSpec {
  const kind = kindOf(given)
  const input = kind === 'line' ? withLineColor(given) : withRadius(kind, given)
  const box = boxOf(kind, input, canvas)
  const stroke = strokeOf(kind, input)
  const opacity = clamp(numberOr(input.opacity, 100), 0, 100)
  const rotation = clamp(numberOr(input.rotation, 0), -36_000, 36_000)
  const gradient = readGradient(input.gradient, input.fill)
  if (isRecord(input.gradient) && !gradient)
    throw new Refusal('gradient braucht "stops" mit mindestens zwei Farben.')
  const isLine = kind === 'line'
  if (isLine && gradient) messages.push(`${label}.gradient: a line has no area — give its stroke one colour`)
  const { w: width, h: height, ...corner } = box
  const own: Partial<Record<MoveProperty, number>> = {
    ...corner,
    width,
    height,
    opacity,
    rotation,
    strokeWidth: stroke?.width,
  }
  const corners = kind === 'star' ? 5 : plain(givenKind(input)) === 'triangle' ? 3 : 6
  const start = Math.max(0, numberOr(input.start, 0))
  const duration = Math.max(SHORTEST, numberOr(input.duration, lengthUntil(length, start)))
  const mode = plain(input.blendMode ?? input.blend ?? '').replace(/[\s_-]/g, '')
  return {
    shapeType: kind,
    ...box,
    fill: fillOf(kind, input, stroke !== null),
    fillOpacity: readPaint(input.fill)?.opacity,
    stroke,
    points: clamp(Math.round(numberOr(input.points, corners)), 3, 64),
    innerRatio: clamp(numberOr(input.innerRatio, 0.45), 0.05, 1),
    roundness: clamp(roundnessIn(input) ?? 0, 0, 1000),
    pathData: pathOf(kind, input),
    opacity,
    rotation,
    start,
    duration,
    name: typeof input.name === 'string' ? input.name.trim().slice(0, 80) : '',
    blendMode: SHAPE_BLEND_MODES.find((id) => id.replace(/-/g, '') === mode) ?? 'normal',
    gradient: isLine ? null : gradient,
    animations: normalizeShapeAnimations(
      inOwnTime(start, input.animations),
      kind,
      `${label}.animations`,
      messages,
      (property) => own[property],
      duration,
    ),
  }
}

/** A shape as a model describes it, complete; null when it can't be drawn. The messages tell why, and what was left out. */
export function validateShapeSpec(
  input: unknown,
  { canvas, docDuration = 5 }: { canvas: Partial<Size>; docDuration?: number },
  label = 'shape',
  messages: string[] = [],
): ShapeSpec | null {
  try {
    if (!isRecord(input)) throw new Refusal('muss ein Objekt sein.')
    return readSpec(input, canvas, docDuration, label, messages)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    messages.push(`${label}: ${error.message}`)
    return null
  }
}
