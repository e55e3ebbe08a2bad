import type { ShapeItemKind } from '../shapes/kinds'
import { type Codec, colour, list, number, opposite, path } from './codecs'

interface Choice {
  key: string
  /** In the order in which the format counts them, from 1; what only the format has is empty. */
  options: readonly string[]
  /** Written like a value that could move. */
  asValue?: true
}

interface ItemForm {
  ty: string
  /** Tells apart kinds that share a type. */
  fixed?: Record<string, number>
  /** By the parameter's name: under which key, and how, its value is written. */
  values: Readonly<Record<string, readonly [key: string, codec: Codec]>>
  choices?: Readonly<Record<string, Choice>>
}

const cap: Choice = { key: 'lc', options: ['butt', 'round', 'square'] }
const join: Choice = { key: 'lj', options: ['miter', 'round', 'bevel'] }
const rule: Choice = { key: 'r', options: ['nonzero', 'evenodd'] }
const ramp: Choice = { key: 't', options: ['linear', 'radial'] }
const corners: Choice = { key: 'pt', options: ['corner', 'smooth'], asValue: true }

const opacity = { opacity: ['o', number] } as const
const line = { ...opacity, width: ['w', number] } as const
const gradient = {
  start: ['s', list],
  end: ['e', list],
  highlightLength: ['h', number],
  highlightAngle: ['a', number],
} as const
const ring = {
  points: ['pt', number],
  position: ['p', list],
  rotation: ['r', number],
  outer: ['or', number],
  outerRoundness: ['os', number],
} as const

/** How the contents of a shape layer are written. Groups and what only exists here stand elsewhere. */
export const ITEM_FORMS: Readonly<Partial<Record<ShapeItemKind, ItemForm>>> = {
  rect: { ty: 'rc', values: { size: ['s', list], position: ['p', list], roundness: ['r', number] } },
  ellipse: { ty: 'el', values: { size: ['s', list], position: ['p', list] } },
  star: {
    ty: 'sr',
    fixed: { sy: 1 },
    values: { ...ring, inner: ['ir', number], innerRoundness: ['is', number] },
  },
  polygon: { ty: 'sr', fixed: { sy: 2 }, values: ring },
  path: { ty: 'sh', values: { path: ['ks', path] } },
  fill: { ty: 'fl', values: { ...opacity, color: ['c', colour] }, choices: { rule } },
  stroke: { ty: 'st', values: { ...line, color: ['c', colour] }, choices: { cap, join } },
  gfill: { ty: 'gf', values: { ...opacity, ...gradient }, choices: { rule, type: ramp } },
  gstroke: { ty: 'gs', values: { ...line, ...gradient }, choices: { cap, join, type: ramp } },
  trim: {
    ty: 'tm',
    values: { start: ['s', number], end: ['e', number], offset: ['o', number] },
    choices: { mode: { key: 'm', options: ['simultaneous', 'individually'] } },
  },
  offset: { ty: 'op', values: { amount: ['a', number], miterLimit: ['ml', number] }, choices: { join } },
  pucker: { ty: 'pb', values: { amount: ['a', number] } },
  roundCorners: { ty: 'rd', values: { radius: ['r', number] } },
  zigzag: { ty: 'zz', values: { size: ['s', number], ridges: ['r', number] }, choices: { points: corners } },
  twist: { ty: 'tw', values: { angle: ['a', number], center: ['c', list] } },
  merge: {
    ty: 'mm',
    values: {},
    choices: { mode: { key: 'mm', options: ['', 'add', 'subtract', 'intersect', 'exclude'] } },
  },
  repeater: {
    ty: 'rp',
    values: { copies: ['c', number], offset: ['o', number] },
    choices: { composite: { key: 'm', options: ['below', 'above'] } },
  },
}

/** Where a layer, a group or a copy lies. */
const PLACE_VALUES = {
  anchor: ['a', list],
  position: ['p', list],
  scale: ['s', list],
  rotation: ['r', number],
} as const

export const TRANSFORM_VALUES = {
  ...PLACE_VALUES,
  opacity: ['o', number],
  skew: ['sk', number],
  skewAxis: ['sa', opposite],
} as const

export const COPY_VALUES = {
  ...PLACE_VALUES,
  startOpacity: ['so', number],
  endOpacity: ['eo', number],
} as const
