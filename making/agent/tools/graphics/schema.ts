import { SHAPE_ANIMATION_PROPS, SHAPE_EASINGS, SHAPE_KINDS } from '../../shapes'
import type { FieldSchema } from '../../types'

export const CANVAS_COORDS_NOTE =
  'Coordinates are canvas pixels, origin top-left; x,y,w,h is the bounding box.'

export const number: FieldSchema = { type: 'number' }
export const string: FieldSchema = { type: 'string' }

export const numbers = (...names: string[]): Record<string, FieldSchema> =>
  Object.fromEntries(names.map((name) => [name, number]))

const MOVE_SCHEMA: FieldSchema = {
  type: 'object',
  properties: {
    property: {
      type: 'string',
      enum: [...Object.keys(SHAPE_ANIMATION_PROPS), 'blur'],
      description:
        'x/y move the bounding box top-left (canvas px); scale is percent (100 = normal); rotation in degrees; opacity 0-100; width/height only for rectangles; trimEnd 0-100 draws a stroke on; blur is the blur radius in px (graphic projects: text that blurs in or out).',
    },
    from: number,
    to: number,
    start: { type: 'number', description: 'Seconds from the start of the shape. Default 0.' },
    duration: { type: 'number', description: 'Seconds. Default 1.' },
    easing: { type: 'string', enum: SHAPE_EASINGS },
  },
  required: ['property', 'from', 'to'],
}

export const moves: FieldSchema = { type: 'array', items: MOVE_SCHEMA }

export const motionBlur: FieldSchema = {
  description: 'true: real motion blur while it moves fast (graphic projects)',
}

export const shadow: FieldSchema = {
  type: 'object',
  description: 'a drop shadow {"color", "opacity", "offsetX", "offsetY", "blur"}',
}

export const textSteps = (description: string): FieldSchema => ({
  type: 'array',
  items: { type: 'object', properties: { at: number, text: string } },
  description,
})

const stroke: FieldSchema = {
  type: 'object',
  properties: {
    color: string,
    width: number,
    lineCap: { type: 'string', enum: ['butt', 'round', 'square'] },
  },
}

/** A shape as the model describes it. */
export const shape: FieldSchema = {
  type: 'object',
  properties: {
    shapeType: { type: 'string', enum: SHAPE_KINDS },
    ...numbers('x', 'y', 'w', 'h'),
    fill: { type: 'string', description: '#rrggbb or none.' },
    gradient: {
      type: 'object',
      description: '{"type": "linear" | "radial", "angle": 90, "stops": [{"offset": 0, "color": "#…"}, …]}',
    },
    stroke,
    points: { type: 'number', description: 'Corners of a star or polygon.' },
    innerRatio: { type: 'number', description: 'Stars: inner radius by outer, 0.05-1.' },
    roundness: { type: 'number', description: 'Rectangles: corner radius in px.' },
    pathData: { type: 'string', description: 'Paths: SVG path data centred on 0,0.' },
    opacity: { type: 'number', description: '0-100.' },
    rotation: { type: 'number', description: 'Degrees.' },
    start: { type: 'number', description: 'Seconds. Default 0.' },
    duration: { type: 'number', description: 'Seconds. Default: to the end.' },
    name: string,
    blendMode: string,
    blur: number,
    shadow,
    motionBlur,
    animations: moves,
  },
  required: ['shapeType'],
}
