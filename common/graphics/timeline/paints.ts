/*
 * Converts gradients, dashes, fills and strokes of a shape clip into the form that graphics keep.
 * Conversion is all or nothing: a feature that can't be carried over exactly gives null, and one
 * such paint makes the whole pair of lists null. Gradients depend on the size from
 * squareShapeSize, so without a square box they are refused. Callers can then tell from the null
 * that something would be lost.
 */
import { isNumber } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { isHexColor } from '../model/checks'
import type { GraphicValue, Vec2 } from '../model/types'
import { normalizeDashArray } from '../path/lists'
import {
  type ClipFill,
  type ClipGradient,
  type ClipStroke,
  isKeyed,
  type ShapeClipProps,
  shapeOf,
} from './shapeProps'

/** The side of a shape whose box is a square: only there a gradient lies alike in both worlds. */
export function squareShapeSize(clip: TimelineClip): number | null {
  const { shapeType = 'rectangle', width, height, radiusX, radiusY } = shapeOf(clip)
  const isRound = shapeType === 'ellipse'
  // Stars, polygons, lines and paths have no box to measure here.
  if (!isRound && shapeType !== 'rectangle') return null
  if (isKeyed(clip, 'shape.width') || isKeyed(clip, 'shape.height')) return null
  // Drawn circles have radii and no size.
  const size = isRound && width === undefined && isNumber(radiusX) ? 2 * radiusX : width
  const other = isRound && height === undefined && isNumber(radiusY) ? 2 * radiusY : height
  // Both sides must be the same positive number; two missing sides fail on the first test.
  if (!isNumber(size) || size <= 0 || size !== other) return null
  // An ellipse is drawn by its radii where it has them, so a width of 100 with a radius of 40
  // isn't really 100 wide and is refused.
  const fits = [radiusX, radiusY].every((radius) => radius === undefined || radius === size / 2)
  return !isRound || fits ? size : null
}

export interface GraphicGradient {
  type: 'linear' | 'radial'
  start: Vec2
  end: Vec2
  /** JSON, as shape items keep them. */
  stops: string
}

const GRADIENT_TYPES: Readonly<Record<string, GraphicGradient['type']>> = {
  linear: 'linear',
  'linear-gradient': 'linear',
  radial: 'radial',
  'radial-gradient': 'radial',
}

export function timelineGradientToGraphic(
  gradient: ClipGradient | null | undefined,
  type: string | undefined,
  size: number | null,
): GraphicGradient | null {
  const kind = GRADIENT_TYPES[type ?? '']
  if (!gradient || size === null || !kind) return null
  const { stops, keyframes, gradientMode, angle = 0 } = gradient
  // Two or more keyframes would make the gradient move, which this fixed form can't hold; a single
  // one is let through.
  if ((keyframes?.length ?? 0) >= 2 || gradientMode === 'along-path' || !isNumber(angle)) return null
  if (!Array.isArray(stops) || stops.length < 2) return null
  // Offsets have to rise from 0 to 1. Starting at 0 also refuses negative ones, and two stops may
  // share an offset.
  let reached = 0
  for (const { offset, color, opacity = 100 } of stops) {
    if (!isNumber(offset) || offset < reached || offset > 1 || !isHexColor(color) || opacity !== 100)
      return null
    reached = offset
  }
  const radius = size / 2
  const turn = (angle * Math.PI) / 180
  // Half the linear gradient's way, seen from the middle of the shape. For a size of 100, an angle
  // of 0 runs from [-50, 0] to [50, 0], and 90 runs along the y axis.
  const [x, y] = [radius * Math.cos(turn), radius * Math.sin(turn)]
  // Percentages of the box, with 50 for missing ones. In a box of 100, a cx of 75 puts the centre
  // at x = 25, as the origin is the middle.
  const [cx, cy, r] = [gradient.cx, gradient.cy, gradient.r].map((part) => (isNumber(part) ? part : 50) / 100)
  const centre: Vec2 = [(cx! - 0.5) * size, (cy! - 0.5) * size]
  return {
    type: kind,
    start: kind === 'linear' ? [-x, -y] : centre,
    end: kind === 'linear' ? [x, y] : [centre[0] + r! * size, centre[1]],
    stops: JSON.stringify(stops.map(({ offset, color }) => ({ offset, color, opacity: 100 }))),
  }
}

/** A stroke's gradient always lies around the middle of its shape. */
export const strokeGradientOf = ({ gradient }: ClipStroke, size: number | null): GraphicGradient | null =>
  gradient ? timelineGradientToGraphic({ ...gradient, cx: 50, cy: 50, r: 50 }, gradient.type, size) : null

/**
 * Missing values pass, because the callers put 100 in their place; other things that aren't
 * numbers would end up in the graphic.
 */
const isFiniteOrMissing = (value: unknown) => value == null || isNumber(value)

/** Lengths of strokes and gaps; none when they can't be read. */
export function dashesOf({ dashArray }: ClipStroke): number[] | null {
  // An empty array means a solid line, null means dashes that can't be read; callers must keep the
  // two apart.
  if (dashArray == null) return []
  if (!Array.isArray(dashArray) || dashArray.some((dash) => !isNumber(dash) || dash < 0)) return null
  return normalizeDashArray(dashArray)
}

const CAPS = ['butt', 'round', 'square']
const JOINS = ['miter', 'round', 'bevel']
/**
 * A missing cap is round, but an unknown one becomes butt; joins likewise go from round to miter.
 */
export const capOf = ({ lineCap = 'round' }: ClipStroke) => (CAPS.includes(lineCap) ? lineCap : 'butt')
export const joinOf = ({ lineJoin = 'round' }: ClipStroke) => (JOINS.includes(lineJoin) ? lineJoin : 'miter')

export interface GraphicPaint {
  grad: GraphicGradient | null
  params: Record<string, GraphicValue>
}

/**
 * "none" is a fill that draws nothing and is simply dropped later, while null makes the whole list
 * fail.
 */
function paintOfFill(fill: ClipFill, size: number | null): GraphicPaint | null | 'none' {
  const { type, color = '#ffffff', opacity } = fill
  if (!isFiniteOrMissing(opacity)) return null
  if (!type || type === 'none') return 'none'
  const isGradient = type === 'linear-gradient' || type === 'radial-gradient'
  const grad = isGradient ? timelineGradientToGraphic(fill.gradient, type, size) : null
  // A gradient that couldn't be converted is null here and fails the paint instead of turning into
  // a plain colour.
  return (isGradient ? grad : type === 'solid') ? { grad, params: { color, opacity: opacity ?? 100 } } : null
}

function paintOfStroke(stroke: ClipStroke, size: number | null, isRound: boolean): GraphicPaint | null {
  const { color = '#ffffff', opacity, width = 2, taper, paintStyle = 'over', dashOffset } = stroke
  const dashes = dashesOf(stroke)
  // A dash offset other than zero is refused, since the params below have no place for it.
  const isPlain = !taper && ['over', 'none'].includes(paintStyle) && !dashOffset
  if (!isPlain || !isNumber(width) || !isFiniteOrMissing(opacity) || !dashes) return null
  // Dashes on an ellipse depend on where its outline begins, so they are refused in lists.
  if (isRound && dashes.length > 0) return null
  const grad = strokeGradientOf(stroke, size)
  if (stroke.gradient && !grad) return null
  return {
    grad,
    params: {
      color,
      opacity: opacity ?? 100,
      width,
      cap: capOf(stroke),
      join: joinOf(stroke),
      dashes: JSON.stringify(dashes),
    },
  }
}

/** The lists of several fills and strokes; none when one of them can't be taken over as it is. */
export function timelinePaintsToGraphic(
  props: ShapeClipProps,
  keyframes: TimelineClip['keyframes'],
  size: number | null,
  rounded: boolean,
): { fills: GraphicPaint[]; strokes: GraphicPaint[] } | null {
  const { shape, fills = [], strokes = [] } = props
  if ((!fills.length && !strokes.length) || rounded) return null
  // Params hold fixed values only, so keyframes on any of these would be lost.
  if (['fill.opacity', 'stroke.width', 'stroke.dashOffset'].some((key) => isKeyed({ keyframes }, key)))
    return null
  // If only one list is filled, the other side falls back to the single fill or stroke. A clip
  // with strokes but no fill at all gets a solid white one, while a missing stroke adds nothing.
  const allFills = fills.length ? fills : [props.fill ?? { type: 'solid' }]
  const allStrokes = strokes.length ? strokes : props.stroke ? [props.stroke] : []
  // A line has no area, so its fills are left out before they could fail the conversion.
  const drawn = shape?.shapeType === 'line' ? [] : allFills.map((fill) => paintOfFill(fill, size))
  const lines = allStrokes.map((stroke) => paintOfStroke(stroke, size, shape?.shapeType === 'ellipse'))
  // Checked before the lists are built, which is what makes the cast of the strokes below hold.
  if (drawn.includes(null) || lines.includes(null)) return null
  return {
    fills: drawn.filter((paint): paint is GraphicPaint => paint !== 'none'),
    strokes: lines as GraphicPaint[],
  }
}
