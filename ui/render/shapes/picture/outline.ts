/*
 * Turns the properties of a shape clip at one moment into path data around the middle, together
 * with its fill rule. outlineAt lists the modifiers first, since their presence decides how
 * plainOutline draws an ellipse, then sends the plain path through them and lets keyed corners
 * take over where there are some. outlineOf needs no moment: it asks plainOutline alone, with the
 * stored values in place of keyed ones.
 */
import { mayFail } from '@/common/basics'
import {
  type ClipShape,
  ellipsePath,
  type PathModifierEntry,
  roundedRectPath,
  type ShapeClipProps,
  startingAt,
  svgPathData,
} from '@/common/graphics'
import type { MaskVertex } from '@/common/project'
import { interpolateVertexKeyframes, maskPathData } from '@/ui/render/geometry'
import { applyPathModifiers } from '../modifiers'
import { shapeToPathData } from '../outline'
import { withoutFillRule } from '../pathText'
import type { ShapeMoment } from './types'

/** A size of 0 would count as missing. */
const NOTHING = 0.01

function plainOutline(
  shape: ClipShape,
  { at }: Pick<ShapeMoment, 'at'>,
  { isTrimmed, isModified }: { isTrimmed: boolean; isModified: boolean },
): string {
  // A width keyed to 0 becomes 0.01 here too, not just one that is stored as 0.
  const width = at('shape.width', shape.width ?? 100) || NOTHING
  const height = at('shape.height', shape.height ?? 100) || NOTHING
  const roundness = at('shape.roundness', shape.roundness || 0)
  const kind = shape.shapeType || 'rectangle'
  // Radii of its own win over half the width and height. An ellipse with modifiers goes on to
  // shapeToPathData instead.
  if (kind === 'ellipse' && !isModified) {
    // Trims begin on the left, dashes on the right.
    const path = ellipsePath(shape.radiusX || width / 2, shape.radiusY || height / 2)
    return svgPathData(startingAt(path, isTrimmed ? 3 : 1))
  }
  if (kind !== 'rectangle' || roundness <= 0) return shapeToPathData({ ...shape, width, height })
  const [w, h] = [Math.abs(width), Math.abs(height)]
  // No corner may take more than half a side: 300 by 60 with a roundness of 50 gets min(50, 150,
  // 30) = 30, a pill. The sides are made positive before, or a negative size would give a negative
  // radius.
  return svgPathData(roundedRectPath(w, h, Math.min(roundness, w / 2, h / 2)))
}

/** A shape that stands still, by itself. */
export const outlineOf = (shape: ClipShape): string =>
  plainOutline(shape, { at: (_, value) => value }, { isTrimmed: false, isModified: false })

/**
 * The order of this list is the order in which the modifiers are handed on. Entries without effect
 * stay out of it, because a list that isn't empty already counts as modified.
 */
function modifiersOf(props: ShapeClipProps, time: number): PathModifierEntry[] {
  const { modifiers, mergePaths, twist, wigglePaths, wiggleTransform } = props
  const shakes = ({ positionAmount, rotationAmount, scaleAmount }: NonNullable<typeof wiggleTransform>) =>
    (positionAmount ?? 0) > 0 || (rotationAmount ?? 0) > 0 || (scaleAmount ?? 0) > 0
  // A head start of 2 shows at second 1 what would otherwise come at second 3.
  const at = ({ headStart = 0 }: { headStart?: number }) => time + headStart
  return [
    ...(Array.isArray(modifiers) ? modifiers : []).map((entry) => ({
      ...entry,
      params: { ...entry.params, time: at(entry) },
    })),
    ...(mergePaths ? [{ type: 'mergePaths', params: { mode: mergePaths.mode ?? 'add' } }] : []),
    ...(wigglePaths && (wigglePaths.size ?? 0) > 0
      ? [{ type: 'wigglePaths', params: { ...wigglePaths, time: at(wigglePaths) } }]
      : []),
    // It leaves sides in many pieces, and corners shake, not these.
    ...(twist?.angle ? [{ type: 'twist', params: { angle: twist.angle, center: twist.center ?? 50 } }] : []),
    ...(wiggleTransform && shakes(wiggleTransform)
      ? [{ type: 'wiggleTransform', params: { ...wiggleTransform, time: at(wiggleTransform) } }]
      : []),
  ]
}

/** An outline whose corners are keyed; they are kept in percent of the frame. */
function morphedOutline(shape: ClipShape, { vertexKeyframes, time, frame }: ShapeMoment): string | null {
  const { shapeVertices, shapeVerticesClosed = true } = shape
  // Null keeps the outline made so far; both the resting corners and their keyframes are needed to
  // replace it.
  if (!shapeVertices?.length || !vertexKeyframes?.length) return null
  const vertices = interpolateVertexKeyframes(shapeVertices, vertexKeyframes, time)
  // The middle of the frame is 50 percent, so a corner at 75, 50 becomes 25, 0.
  const around = (vertex: MaskVertex): MaskVertex => ({ ...vertex, x: vertex.x - 50, y: vertex.y - 50 })
  return maskPathData(vertices.map(around), shapeVerticesClosed, frame)
}

export interface DrawnOutline {
  path: string
  isEvenOdd: boolean
}

/** The outline of a shape clip at a moment, around the middle; a step that fails leaves it as it was. */
export function outlineAt(props: ShapeClipProps, moment: ShapeMoment, isTrimmed: boolean): DrawnOutline {
  const shape = props.shape ?? {}
  const modifiers = modifiersOf(props, moment.time)
  let path = plainOutline(shape, moment, { isTrimmed, isModified: modifiers.length > 0 })
  mayFail('[Shapes] An outline could not be changed:', () => {
    path = applyPathModifiers(path, modifiers)
    // Each result is assigned on its own, so when this step throws, the modified path of the line
    // above stays.
    path = morphedOutline(shape, moment) ?? path
  })
  return withoutFillRule(path)
}
