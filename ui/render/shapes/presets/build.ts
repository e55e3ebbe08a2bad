/*
 * Small builders that keep the lists of ready-made shapes short: fills, strokes, trims, keyframes
 * and motions go in as a few values and come out as the records a clip holds. shapesOf joins them
 * to a preset. It spreads the draft after the category and the empty fill, so a draft can replace
 * both, while its defaultProps are laid over PLACED property by property.
 */
import type { ClipFill, GradientStop } from '@/common/graphics'
import type { ClipExpression, Keyframe } from '@/common/project'
import type { ShapeCategory, ShapePreset } from './types'

/** How a new shape lies on the picture. */
export const PLACED = {
  anchorX: 0,
  anchorY: 0,
  posX: 0,
  posY: 0,
  scaleX: 100,
  scaleY: 100,
  rotation: 0,
  opacity: 100,
  skew: 0,
  skewAxis: 0,
}

export const solid = (color: string, opacity = 100): ClipFill => ({ type: 'solid', color, opacity })

type Stop = [offset: number, color: string, opacity?: number]

/**
 * An opacity left out stays missing, while a 0 is kept.
 */
const stopsOf = (stops: readonly Stop[]): Partial<GradientStop>[] =>
  stops.map(([offset, color, opacity]) => ({ offset, color, ...(opacity !== undefined && { opacity }) }))

/**
 * The angle is in degrees: Gradient draws 0 from left to right and 90 from top to bottom.
 */
export const linear = (angle: number, ...stops: Stop[]): ClipFill => ({
  type: 'linear-gradient',
  gradient: { angle, stops: stopsOf(stops) },
})

export const radial = (...stops: Stop[]): ClipFill => ({
  type: 'radial-gradient',
  gradient: { stops: stopsOf(stops) },
})

export const stroke = (color: string, width: number, lineCap?: string, lineJoin?: string) => ({
  color,
  width,
  ...(lineCap && { lineCap }),
  ...(lineJoin && { lineJoin }),
})

/**
 * End is in percent, offset in degrees, as trimAt reads them.
 */
export const trim = (end = 100, offset = 0) => ({ start: 0, end, offset })

const EASINGS = { lin: 'linear', in: 'ease-in', out: 'ease-out', both: 'ease-in-out' } as const

/** Written as [value, seconds, easing]. */
export const keys = (...list: [value: number, time: number, easing: keyof typeof EASINGS][]): Keyframe[] =>
  list.map(([value, time, easing]) => ({ time, value, easing: EASINGS[easing] }))

/**
 * The key is the name under which trimAt asks for the end of the first trim.
 */
export const drawnIn = (seconds: number, easing: keyof typeof EASINGS = 'out') => ({
  'trimPaths.end': keys([0, 0, easing], [100, seconds, easing]),
})

/** The same keyframes for both directions. */
export const bothScales = (...list: Parameters<typeof keys>) => ({
  scaleX: keys(...list),
  scaleY: keys(...list),
})

export const motion = (type: string, params: Record<string, number>): ClipExpression => ({ type, params })

type Draft = Pick<ShapePreset, 'description' | 'shape'> & Partial<ShapePreset>

/** How shapes are written down that mostly belong to one category. */
export const shapesOf =
  (category: ShapeCategory) =>
  (id: string, name: string, german: string, { defaultProps, ...preset }: Draft): ShapePreset => ({
    id,
    name,
    german,
    category,
    fill: { type: 'none' },
    ...preset,
    defaultProps: { ...PLACED, ...defaultProps },
  })
