import type { Keyframe, TimelineClip } from '@/common/project'
import { mat3Decompose, mat3TransformPoint, mat3TransformVector } from '../evaluate/matrix'
import { layerWorldMatrix } from '../evaluate/transform'
import { propertyValueAt } from '../keys/value'
import { findProperty } from '../model/tree'
import type { GraphicCompBody, GraphicLayer, Vec2 } from '../model/types'
import { anchorAt } from './anchor'
import { keyframesOf, numberPart, type Span } from './keyframes'

type Part = [key: string, path: string, index: number, map?: (value: number) => number]

export interface Placed {
  props: Record<string, number | boolean>
  keyframes: Record<string, Keyframe<number>[]>
}

const scaleParts = (isShape: boolean): Part[] =>
  isShape
    ? [
        ['scaleX', 'transform/scale', 0],
        ['scaleY', 'transform/scale', 1],
      ]
    : [['scale', 'transform/scale', 0, Math.abs]]

/** What lies at a clip's offset 0. Shapes are moved onto their anchor, all others keep their middle. */
function centreFor(comp: GraphicCompBody, layer: GraphicLayer, isShape: boolean, t: number): Vec2 {
  const centre: Vec2 = [comp.width / 2, comp.height / 2]
  if (isShape || layer.parentId) return centre
  const [x, y] = mat3TransformVector(layerWorldMatrix(comp, layer.id, t), anchorAt(layer, t))
  return [centre[0] + x, centre[1] + y]
}

/** Where a layer lies, in the properties of a clip. Clips hang on nothing, so a parent's place is worked in. */
export function placeOf(
  comp: GraphicCompBody,
  layer: GraphicLayer,
  type: TimelineClip['type'],
  span: Span,
): Placed {
  const isShape = type === 'shape'
  const [cx, cy] = centreFor(comp, layer, isShape, span.start)
  const parts: Part[] = [
    ['opacity', 'transform/opacity', 0],
    ...(layer.parentId
      ? []
      : ([
          ['posX', 'transform/position', 0, (x) => x - cx],
          ['posY', 'transform/position', 1, (y) => y - cy],
          ['rotation', 'transform/rotation', 0],
          ...scaleParts(isShape),
        ] as Part[])),
  ]
  const placed: Placed = { props: {}, keyframes: {} }
  if (layer.parentId) {
    const world = layerWorldMatrix(comp, layer.id, span.start)
    const { sx, sy, rotationDeg } = mat3Decompose(world)
    const [x, y] = mat3TransformPoint(world, isShape ? anchorAt(layer, span.start) : [0, 0])
    const scale = isShape ? { scaleX: sx * 100, scaleY: sy * 100 } : { scale: sx * 100, flipV: sy < 0 }
    Object.assign(placed.props, { posX: x - cx, posY: y - cy, rotation: rotationDeg, ...scale })
  }
  for (const [key, path, index, map] of parts) {
    const leaf = findProperty(layer, path)
    if (!leaf) continue
    const numberOf = numberPart(index, map)
    placed.props[key] = numberOf(propertyValueAt(leaf, span.start))
    const keyframes = keyframesOf(leaf, span, numberOf)
    if (keyframes.some(({ value }) => value !== keyframes[0]!.value)) placed.keyframes[key] = keyframes
  }
  if (!isShape && !layer.parentId) {
    const [x, y] = (findProperty(layer, 'transform/scale')?.value ?? [100, 100]) as number[]
    Object.assign(placed.props, { flipH: x! < 0, flipV: y! < 0 })
  }
  return placed
}
