/*
 * Works out how a fill or stroke item paints at one time and turns the result into what a canvas
 * needs. shapePaintAt reads the plain settings, and for the gradient kinds hands the paint to
 * coloured, which adds the stops or simplifies it. gradientGeometry and paintToCssRgba then serve
 * the drawing side: one gives the coordinates of a gradient, the other a CSS colour.
 */
import { clamp } from '@/common/basics'
import { steppedValueAt } from '../keys/value'
import { finiteOr } from '../model/checks'
import { findLeafProperty } from '../model/tree'
import type { GraphicGroup, Vec2 } from '../model/types'
import { sortStopsStable } from '../path/gradientStops'
import { dashesFromJson, type GradientStop, gradientStopsFromJson } from '../path/lists'
import type { ShapeItemKind } from '../shapes/kinds'
import { groupReader } from './transform'

interface Gradient {
  type: 'linear' | 'radial'
  start: Vec2
  end: Vec2
  /** Percent of the radius by which a radial gradient's bright point lies beside its middle. */
  highlightLength: number
  highlightAngle: number
  stops: readonly GradientStop[]
}

/** The width of a stroke towards its ends; all in percent. */
export interface StrokeTaper {
  startLength: number
  endLength: number
  startWidth: number
  endWidth: number
  ease: number
}

interface PaintBase {
  color: string
  /** Percent. */
  opacity: number
  /**
   * Set only for two or more stops; color then still holds that of the first stop, as a single
   * colour to go by.
   */
  gradient?: Gradient
}

export interface FillPaint extends PaintBase {
  type: 'fill'
  rule: 'nonzero' | 'evenodd'
}

export interface StrokePaint extends PaintBase {
  type: 'stroke'
  width: number
  cap: 'butt' | 'round' | 'square'
  join: 'miter' | 'round' | 'bevel'
  miterLimit: number
  dashes: readonly number[]
  dashOffset: number
  taper: StrokeTaper
}

export type ShapePaint = FillPaint | StrokePaint

/** One colour for a gradient with one stop; none for one without. */
function coloured<Paint extends ShapePaint>(paint: Paint, item: GraphicGroup, t: number): Paint | null {
  const { read, number, pair } = groupReader(item, t)
  const stopsLeaf = findLeafProperty(item, 'stops')
  // Stops are one JSON value, not a number or pair, so they are read with steppedValueAt instead
  // of through the reader. They are sorted before the first two are looked at, since the first one
  // also lends its colour.
  const stops = sortStopsStable(gradientStopsFromJson(stopsLeaf && steppedValueAt(stopsLeaf, t)))
  const [first, second] = stops
  if (!first) return null
  // Both opacities are percent, so their product is divided by 100: a paint of 50 with a stop of
  // 40 gives 20.
  if (!second) return { ...paint, color: first.color, opacity: (paint.opacity * first.opacity) / 100 }
  const gradient: Gradient = {
    type: read('type') === 'radial' ? 'radial' : 'linear',
    start: pair('start', [-50, 0]),
    end: pair('end', [50, 0]),
    highlightLength: number('highlightLength', 0),
    highlightAngle: number('highlightAngle', 0),
    stops,
  }
  return { ...paint, color: first.color, gradient }
}

/** How a paint item draws at a time; none for other items and for gradients without colours. */
export function shapePaintAt(item: GraphicGroup, kind: ShapeItemKind | null, t: number): ShapePaint | null {
  const { read } = groupReader(item, t)
  // Stricter than the reader's own number, which takes the fallback only for a missing value: here
  // the raw value goes through finiteOr.
  const number = (name: string, fallback: number) => finiteOr(read(name), fallback)
  // The first choice doubles as the default, so the order of the arguments matters: an unknown cap
  // becomes butt.
  const choice = <Choice extends string>(name: string, ...choices: readonly Choice[]) => {
    const value = read(name)
    return choices.find((known) => known === value) ?? choices[0]!
  }
  const color = (fallback: string) => {
    const value = read('color')
    return typeof value === 'string' ? value : fallback
  }
  if (kind === 'fill' || kind === 'gfill') {
    const paint: FillPaint = {
      type: 'fill',
      color: color('#ffffff'),
      opacity: number('opacity', 100),
      rule: choice('rule', 'nonzero', 'evenodd'),
    }
    return kind === 'fill' ? paint : coloured(paint, item, t)
  }
  if (kind !== 'stroke' && kind !== 'gstroke') return null
  const dashes = findLeafProperty(item, 'dashes')
  const paint: StrokePaint = {
    type: 'stroke',
    color: color('#000000'),
    opacity: number('opacity', 100),
    width: number('width', 2),
    cap: choice('cap', 'butt', 'round', 'square'),
    join: choice('join', 'miter', 'round', 'bevel'),
    miterLimit: number('miterLimit', 4),
    dashes: dashesFromJson(dashes && steppedValueAt(dashes, t)),
    dashOffset: number('dashOffset', 0),
    taper: {
      startLength: number('taperStart', 0),
      endLength: number('taperEnd', 0),
      startWidth: number('taperStartWidth', 0),
      endWidth: number('taperEndWidth', 0),
      ease: number('taperEase', 0),
    },
  }
  return kind === 'stroke' ? paint : coloured(paint, item, t)
}

type GradientGeometry =
  | { type: 'linear'; x0: number; y0: number; x1: number; y1: number }
  | { type: 'radial'; cx: number; cy: number; r: number; fx: number; fy: number }

/**
 * A linear gradient runs from start to end. A radial one is a circle around start whose radius is
 * the distance to end, with its bright point turned by highlightAngle from that direction. With
 * start [0, 0], end [30, 40], length 50 and angle 0, the radius is 50 and the bright point lies at
 * [15, 20].
 */
export function gradientGeometry(gradient: Omit<Gradient, 'stops'>): GradientGeometry {
  const { type, start, end, highlightLength, highlightAngle } = gradient
  const [x, y] = start
  if (type === 'linear') return { type, x0: x, y0: y, x1: end[0], y1: end[1] }
  const [dx, dy] = [end[0] - x, end[1] - y]
  const r = Math.hypot(dx, dy)
  // The limit keeps the bright point strictly inside a circle that has a radius. A negative length
  // moves it to the opposite side.
  const share = clamp(finiteOr(highlightLength / 100, 0), -0.99, 0.99)
  const angle = Math.atan2(dy, dx) + (finiteOr(highlightAngle, 0) * Math.PI) / 180
  return { type, cx: x, cy: y, r, fx: x + Math.cos(angle) * r * share, fy: y + Math.sin(angle) * r * share }
}

/**
 * A line or radius of practically no length has no direction or extent along which colours could
 * change.
 */
export const isGradientVisible = (geometry: GradientGeometry): boolean =>
  (geometry.type === 'linear'
    ? Math.hypot(geometry.x1 - geometry.x0, geometry.y1 - geometry.y0)
    : geometry.r) > 1e-9

/** "#rrggbb" and percent as a colour that canvases understand. */
export function paintToCssRgba({ color, opacity }: { color: string; opacity: number }): string {
  // Reads two hex digits per channel: "#ff8000" gives 255, 128 and 0. Digits that can't be parsed
  // count as 0.
  const channels = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) || 0)
  // Rounding to six places keeps a tiny opacity from being written with an exponent; the outer
  // Number drops the trailing zeros again.
  return `rgba(${channels.join()},${Number((clamp(opacity, 0, 100) / 100).toFixed(6))})`
}
