/*
 * Builds the outline of a shape item at one time from its properties. shapePrimitivePath picks the
 * builder by kind and gives it a reader for the item, and the builder reads its values and returns
 * a path. Sizes or positions that aren't finite end in EMPTY_PATH, so no NaN gets into the
 * vertices.
 */
import { clamp } from '@/common/basics'
import { isPathValue } from '../keys/morph'
import type { BezierPath, GraphicGroup, Vec2 } from '../model/types'
import { ellipsePath, primitiveToPath, rectPath, roundedRectPath } from '../path/primitives'
import { EMPTY_PATH, ORIGIN } from '../path/vector'
import type { ShapeItemKind } from '../shapes/kinds'
import { groupReader } from './transform'

type Reader = ReturnType<typeof groupReader>

const areFinite = (...values: readonly number[]) => values.every(Number.isFinite)

function rect({ number, pair }: Reader): BezierPath {
  const [w, h] = pair('size', [100, 100])
  const centre = pair('position', ORIGIN)
  if (!areFinite(w, h, ...centre)) return EMPTY_PATH
  // The corners can't take more than half of the shorter side: at 100 by 40, a roundness of 30
  // becomes 20. The sizes are taken without their sign, since a negative one would turn the limits
  // around.
  const radius = clamp(number('roundness', 0) || 0, 0, Math.min(Math.abs(w), Math.abs(h)) / 2)
  if (!(radius > 0)) return rectPath(w, h, centre)
  return roundedRectPath(w, h, radius, centre)
}

function ellipse({ pair }: Reader): BezierPath {
  const [w, h] = pair('size', [100, 100])
  const centre = pair('position', ORIGIN)
  return areFinite(w, h, ...centre) ? ellipsePath(w / 2, h / 2, centre) : EMPTY_PATH
}

/**
 * Bounds the loop over the corners, whatever number the item holds.
 */
const MOST_POINTS = 1000

const star =
  (kind: 'star' | 'polygon') =>
  ({ read, number, pair }: Reader): BezierPath => {
    const type = read('type')
    // A valid type stored in the item wins over the kind it was registered with. The default
    // number of points still goes by the kind.
    const isStar = (type === 'star' || type === 'polygon' ? type : kind) === 'star'
    const points = Math.min(MOST_POINTS, Math.floor(number('points', kind === 'star' ? 5 : 6)))
    const outer = number('outer', 50)
    const inner = isStar ? number('inner', 25) : 0
    const outerRoundness = number('outerRoundness', 0)
    const innerRoundness = isStar ? number('innerRoundness', 0) : 0
    const rotation = number('rotation', 0)
    const centre = pair('position', ORIGIN)
    if (!areFinite(points, outer, inner, outerRoundness, innerRoundness, rotation, ...centre))
      return EMPTY_PATH
    // Fractions were cut off before, so 2.9 points count as 2 and give nothing. An inner radius of
    // 0 is allowed.
    if (points < 3 || outer <= 0 || inner < 0) return EMPTY_PATH

    const count = isStar ? 2 * points : points
    const vertices: Vec2[] = []
    const inTangents: Vec2[] = []
    const outTangents: Vec2[] = []
    for (let k = 0; k < count; k++) {
      const isInner = isStar && k % 2 === 1
      const radius = isInner ? inner : outer
      // The first corner lies straight above the centre, where y is smaller, before the rotation
      // is added; a star then alternates outer and inner corners.
      const angle = ((-90 + (k * 360) / count + rotation) * Math.PI) / 180
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      // At 100 percent a handle is a quarter of the circle's length per point: radius 50 and 5
      // points give 314.16 / 5 * 0.25, about 15.7. The two handles of a corner point in opposite
      // directions along the circle, which makes the corner smooth.
      const handle =
        ((isInner ? innerRoundness : outerRoundness) / 100) * ((2 * Math.PI * radius) / points) * 0.25
      vertices.push([centre[0] + radius * cos, centre[1] + radius * sin])
      outTangents.push([-sin * handle, cos * handle])
      inTangents.push([sin * handle, -cos * handle])
    }
    return { vertices, inTangents, outTangents, closed: true }
  }

function path({ read }: Reader): BezierPath {
  const value = read('path')
  return isPathValue(value) ? primitiveToPath({ type: 'path', ...value }) : EMPTY_PATH
}

const PRIMITIVES: Partial<Record<ShapeItemKind, (reader: Reader) => BezierPath>> = {
  rect,
  ellipse,
  star: star('star'),
  polygon: star('polygon'),
  path,
}

export const isPrimitiveKind = (kind: ShapeItemKind | null): kind is ShapeItemKind =>
  kind !== null && kind in PRIMITIVES

export const shapePrimitivePath = (item: GraphicGroup, kind: ShapeItemKind, t: number): BezierPath =>
  PRIMITIVES[kind]?.(groupReader(item, t)) ?? EMPTY_PATH
