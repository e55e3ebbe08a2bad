/*
 * Declares the field schemas from which the shape and text tools put together their `input`. Small
 * pieces such as `number`, `pixels` and `percent` are spread into larger ones, and `shape` joins
 * these into the description of one whole layer. These are plain objects shared by reference, so a
 * change to one reaches each tool that uses it. Nothing here reads a project or fills in a value:
 * defaults and ranges named in a `description` are only told there.
 */
import { isPercentMove, LAYER_MOVES } from '../../shapes/animation'
import { ROUNDNESS_NAMES } from '../../shapes/spec'
import { SHAPE_EASINGS, SHAPE_KIND_ALIASES, SHAPE_KINDS, SHAPE_PROPERTY_ALIASES } from '../../shapes/tables'
import type { FieldSchema } from '../../types'

export const CANVAS_COORDS_NOTE =
  'Coordinates are canvas pixels, origin top-left; x,y,w,h is the bounding box.'

export const number: FieldSchema = { type: 'number' }
export const pixels: FieldSchema = { type: 'number', isPixels: true }
export const string: FieldSchema = { type: 'string' }

/**
 * Gives each name the same `number` object: `numbers('offsetX', 'blur')` becomes `{ offsetX:
 * number, blur: number }`. Without names it gives an empty record, so it can be spread anywhere.
 */
export const numbers = (...names: string[]): Record<string, FieldSchema> =>
  Object.fromEntries(names.map((name) => [name, number]))

const percent: FieldSchema = { type: 'number', percentUpTo: 100 }

/**
 * Whether a percentage fits depends on what is being moved, so this is a function of `property`
 * and no fixed flag. That way one schema serves the ends of all moves.
 */
const reached: FieldSchema = { type: 'number', takesPercent: ({ property }) => isPercentMove(property) }

/**
 * `to` spreads `reached` into a new object, so its other name `value` does not also become one for
 * `from`. A move has to name both ends, while its times may be left out.
 */
const MOVE_SCHEMA: FieldSchema = {
  type: 'object',
  properties: {
    property: {
      type: 'string',
      enum: LAYER_MOVES,
      words: SHAPE_PROPERTY_ALIASES,
      description:
        'x/y move the bounding box top-left (canvas px); scale is percent (100 = normal); rotation in degrees; opacity 0-100; width/height only for rectangles; trimEnd 0-100 draws a stroke on; blur is the blur radius in px (graphic projects: text that blurs in or out).',
    },
    from: reached,
    to: { ...reached, also: ['value'] },
    start: { type: 'number', description: 'Seconds from the start of the shape. Default 0.' },
    duration: { type: 'number', description: 'Seconds. Default 1.' },
    end: { type: 'number', description: 'Seconds from the start of the shape, in place of duration.' },
    easing: { type: 'string', enum: SHAPE_EASINGS },
  },
  required: ['property', 'from', 'to'],
}

/**
 * Used for `animations` both when a shape is added and when an existing one is animated, so both
 * tools take moves in the same form.
 */
export const moves: FieldSchema = { type: 'array', items: MOVE_SCHEMA, also: ['keyframes'] }

export const motionBlur: FieldSchema = {
  description: 'true: real motion blur while it moves fast (graphic projects)',
}

export const shadow: FieldSchema = {
  type: 'object',
  properties: { color: string, opacity: percent, ...numbers('offsetX', 'offsetY', 'blur') },
  also: ['dropShadow'],
  bare: 'color',
  description: 'a drop shadow {"color", "opacity", "offsetX", "offsetY", "blur"} (graphic projects)',
}

/**
 * A function, since the caller supplies the description. By the other names, `{"time": 0.1,
 * "value": "He"}` is the same step as `{"at": 0.1, "text": "He"}`.
 */
export const textSteps = (description: string): FieldSchema => ({
  type: 'array',
  items: {
    type: 'object',
    properties: {
      at: { type: 'number', also: ['time', 'start'] },
      text: { type: 'string', also: ['value', 'content'] },
    },
  },
  also: ['typing'],
  description,
})

/**
 * `words` maps other spellings of a value to one from `enum` (`flat` becomes `butt`), whereas
 * `also` holds other names for the field itself.
 */
export const stroke: FieldSchema = {
  type: 'object',
  properties: {
    color: string,
    width: number,
    lineCap: { type: 'string', enum: ['butt', 'round', 'square'], words: { flat: 'butt' }, also: ['cap'] },
  },
  also: ['outline', 'border'],
  bare: 'color',
}

/** How layers of all kinds are placed; the names behind them are other ones for the same. */
export const box = {
  x: pixels,
  y: pixels,
  w: { ...pixels, also: ['width'] },
  h: { ...pixels, also: ['height'] },
} as const satisfies Record<string, FieldSchema>

/**
 * Spread into a new object, because `shadow` uses `percent` as well and must not get the name
 * `alpha` or this description.
 */
export const opacity: FieldSchema = { ...percent, also: ['alpha'], description: '0-100.' }
export const rotation: FieldSchema = { type: 'number', also: ['rotate'], description: 'Degrees.' }
export const fill: FieldSchema = {
  type: 'string',
  also: ['color', 'fillColor'],
  description: '#rrggbb or none.',
}
export const roundness: FieldSchema = {
  ...pixels,
  also: ROUNDNESS_NAMES,
  description: 'Rectangles: corner radius in px; circles: their radius.',
}
export const gradient: FieldSchema = {
  type: 'object',
  description: '{"type": "linear" | "radial", "angle": 90, "stops": [{"offset": 0, "color": "#…"}, …]}',
}

/**
 * Only `shapeType` is required. `triangle` is accepted beside `SHAPE_KINDS`, so whatever reads a
 * shape can meet a kind that this list does not hold. The stroke can come nested as `stroke` or
 * flat as `strokeColor` and `strokeWidth`.
 */
export const shape: FieldSchema = {
  type: 'object',
  properties: {
    shapeType: {
      type: 'string',
      enum: [...SHAPE_KINDS, 'triangle'],
      words: SHAPE_KIND_ALIASES,
      also: ['type', 'shape', 'kind'],
    },
    ...box,
    fill,
    gradient,
    stroke,
    strokeColor: string,
    strokeWidth: number,
    points: { type: 'number', description: 'Corners of a star or polygon.' },
    innerRatio: { type: 'number', isShare: true, description: 'Stars: inner radius by outer, 0.05-1.' },
    roundness,
    pathData: { type: 'string', also: ['path', 'd'], description: 'Paths: SVG path data centred on 0,0.' },
    opacity,
    rotation,
    start: { type: 'number', description: 'Seconds. Default 0.' },
    duration: { type: 'number', description: 'Seconds. Default: to the end.' },
    name: string,
    blendMode: { type: 'string', also: ['blend', 'mode'] },
    blur: { type: 'number', description: 'Radius in px (graphic projects).' },
    shadow,
    motionBlur,
    onTop: {
      type: 'boolean',
      also: ['inFront', 'front'],
      description: 'In a film: also above the texts.',
    },
    animations: moves,
  },
  required: ['shapeType'],
}
