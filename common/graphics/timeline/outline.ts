/*
 * Chooses the geometry that a shape clip is drawn from. Shapes whose size may move stay
 * parametric, with channels for width and height, while those that need rounded corners or a
 * certain starting point become fixed paths. The analysis has to be made first, since trims and
 * dashes decide where an ellipse must begin. A null result means there is nothing to draw.
 */
import { isNumber } from '@/common/basics'
import { isShapeType, type ShapeType, type TimelineClip } from '@/common/project'
import type { BezierPath, ShapeDescription, Vec2 } from '../model/types'
import { pathHalfExtent } from '../path/extent'
import { ellipsePath, roundedRectPath } from '../path/primitives'
import { startingAt } from '../path/segments'
import { parseSvgPathData } from '../path/svg'
import { polygon } from '../path/vector'
import type { ShapeAnalysis } from './analysis'
import { type Channel, channelOf, constant } from './channels'
import { type ClipShape, isKeyed, shapeOf } from './shapeProps'

/** What a shape clip is drawn from: a description with a size, and more paths where it has several. */
export interface ClipOutline {
  shape: ShapeDescription
  size: [Channel, Channel]
  /**
   * The paths after the first, which itself is the shape; empty for parametric shapes.
   */
  more: BezierPath[]
  /**
   * True only if none of the paths is closed.
   */
  isOpen: boolean
  /** Whether its outline begins at the top, while the timeline begins on the left. */
  startsOnTop: boolean
}

const fixed = ([w, h]: readonly number[]): [Channel, Channel] => [constant(w!), constant(h!)]

function fromPaths(paths: readonly BezierPath[] | null): ClipOutline | null {
  const [first, ...more] = paths ?? []
  // No paths, or a first one without points, give no outline at all.
  if (!first?.vertices.length) return null
  const { closed } = first
  return {
    shape: { type: 'path', ...first },
    size: fixed(pathHalfExtent(first)),
    more,
    isOpen: !closed && more.every((path) => !path.closed),
    startsOnTop: false,
  }
}

const simple = (shape: ShapeDescription, size: [Channel, Channel], startsOnTop = false): ClipOutline => ({
  shape,
  size,
  more: [],
  isOpen: false,
  startsOnTop,
})

type Outline = (clip: TimelineClip, shape: ClipShape, analysis: ShapeAnalysis) => ClipOutline | null

const isSizeKeyed = (clip: TimelineClip) => isKeyed(clip, 'shape.width') || isKeyed(clip, 'shape.height')

const sizeOf = (clip: TimelineClip, { width = 100, height = 100 }: ClipShape): [Channel, Channel] => [
  channelOf(clip, 'shape.width', width),
  channelOf(clip, 'shape.height', height),
]

/**
 * The corners are only a default for clips that name no points. An outer radius of 60 makes a box
 * of 120 × 120, and an inner one of 25 a ratio of about 0.42, which only stars get.
 */
const ring =
  (type: 'star' | 'polygon', corners: number): Outline =>
  (_, { points = corners, outerRadius = 60, innerRadius = 25 }) =>
    simple(
      { type, points, ...(type === 'star' && { innerRatio: innerRadius / outerRadius }) },
      fixed([2 * outerRadius, 2 * outerRadius]),
    )

const OUTLINES: Readonly<Record<ShapeType, Outline>> = {
  // Fixed rounding is built into a path, its radius capped at half the shorter side: 30 on a box
  // of 100 × 40 becomes 20. With keyed roundness or size the shape stays a rect, because a fixed
  // path couldn't follow the keys.
  rectangle: (clip, shape) => {
    const { width = 100, height = 100, roundness = 0 } = shape
    if (roundness > 0 && !isKeyed(clip, 'shape.roundness') && !isSizeKeyed(clip))
      return fromPaths([roundedRectPath(width, height, Math.min(roundness, width / 2, height / 2))])
    return simple({ type: 'rect' }, sizeOf(clip, shape))
  },
  ellipse: (clip, shape, analysis) => {
    const { width = 100, height = 100, radiusX, radiusY } = shape
    const rx = isNumber(radiusX) ? radiusX : width / 2
    const ry = isNumber(radiusY) ? radiusY : height / 2
    // With both radii given, keys on width and height have no effect, so the ellipse can still be
    // a fixed path.
    const isStill = (isNumber(radiusX) && isNumber(radiusY)) || !isSizeKeyed(clip)
    // Trims begin on the left, dashes on the right.
    if (isStill && (analysis.isTrimmed || analysis.hasActiveExtraTrims))
      return fromPaths([startingAt(ellipsePath(rx, ry), 3)])
    // Reached only without trims, whose starting point goes first.
    if (isStill && analysis.dashes) return fromPaths([startingAt(ellipsePath(rx, ry), 1)])
    const [w, h] = sizeOf(clip, shape)
    // Each axis is settled by itself: a radius of 40 fixes that side at 80, while the other may
    // still follow its keyframes.
    const size: [Channel, Channel] = [
      isNumber(radiusX) ? constant(2 * radiusX) : w,
      isNumber(radiusY) ? constant(2 * radiusY) : h,
    ]
    return simple({ type: 'ellipse' }, size, true)
  },
  star: ring('star', 5),
  polygon: ring('polygon', 6),
  line: (_, { startPoint: from = { x: -200, y: 0 }, endPoint: to = { x: 200, y: 0 } }) => {
    const ends: Vec2[] = [
      [from.x, from.y],
      [to.x, to.y],
    ]
    // The path is left open, so isOpen comes out true for a line.
    return fromPaths([polygon(ends, false)])
  },
  path: (_, { pathData }) => fromPaths(parseSvgPathData(pathData)),
}

export function outlineOf(clip: TimelineClip, analysis: ShapeAnalysis): ClipOutline | null {
  const shape = shapeOf(clip)
  const { shapeType = 'rectangle' } = shape
  // A missing type counts as a rectangle, but an unknown one gives null.
  return isShapeType(shapeType) ? OUTLINES[shapeType](clip, shape, analysis) : null
}
