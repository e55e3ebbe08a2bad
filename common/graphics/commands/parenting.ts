import { clamp, millionths } from '@/common/basics'
import {
  type Mat3,
  mat3Decompose,
  mat3InvertAffine,
  mat3Multiply,
  mat3TransformPoint,
  mat3TransformVector,
  mat3Translate,
} from '../evaluate/matrix'
import { layerLocalMatrix, layerTransformAt, layerWorldMatrix } from '../evaluate/transform'
import { findLayer } from '../model/document'
import { updatePropertyAt } from '../model/tree'
import type {
  GraphicCompBody,
  GraphicKey,
  GraphicLayer,
  GraphicLeaf,
  GraphicValue,
  Vec2,
} from '../model/types'
import { layerCommand } from './define'
import { REFUSALS, wouldCreateParentCycle } from './guards'
import { setStaticValue, viewTime } from './values'

/** Turns and divisions leave traces far behind the point; nobody wants to see them in a field. */
const rounded = (value: number) => millionths(value) || 0
const roundedAll = (values: readonly number[]) => values.map(rounded)

/** Without keys the new value, else each key's value as the new space sees it. */
const rewrite =
  (value: GraphicValue, change: (key: GraphicKey) => Partial<GraphicKey>) =>
  (leaf: GraphicLeaf): GraphicLeaf =>
    leaf.keys.length === 0
      ? setStaticValue(leaf, value)
      : { ...leaf, keys: leaf.keys.map((key) => ({ ...key, ...change(key) })) }

const moveThrough = (matrix: Mat3) => (key: GraphicKey) => {
  const along = (tangent: readonly number[]) =>
    roundedAll(mat3TransformVector(matrix, [tangent[0] ?? 0, tangent[1] ?? 0]))
  return {
    v: roundedAll(mat3TransformPoint(matrix, key.v as Vec2)),
    ...(key.spatial && {
      spatial: {
        ...key.spatial,
        inTangent: along(key.spatial.inTangent),
        outTangent: along(key.spatial.outTangent),
      },
    }),
  }
}

const areaOf = ([a, b, , d, e]: Mat3) => Math.abs(a * e - b * d)

/** When what a layer hangs on is seen, or the layer itself: at the beginning that may have yet to fly, pop or fade in. */
export function timeSeen(comp: GraphicCompBody, layer: GraphicLayer, t: number, id = layer.parentId) {
  const middle = (layer.inPoint + layer.outPoint) / 2
  const now = layerWorldMatrix(comp, id, t)
  const opacityAt = (time: number) => layerTransformAt(layer, time).opacity
  const isInside = clamp(now[2], 0, comp.width) === now[2] && clamp(now[5], 0, comp.height) === now[5]
  const isFaint = id === layer.id && opacityAt(t) < opacityAt(middle) / 2
  return isInside && !isFaint && areaOf(now) > areaOf(layerWorldMatrix(comp, id, middle)) / 100 ? t : middle
}

/** Hangs a layer on another one, or on none, so that it looks the same at a time. */
export function reparentLayer(
  comp: GraphicCompBody,
  layer: GraphicLayer,
  parentId: string | null,
  time: number,
): GraphicLayer {
  if (layer.parentId === parentId) return layer
  const t = timeSeen(comp, layer, time)
  const moved = { ...layer, parentId }
  const inverse = mat3InvertAffine(layerWorldMatrix(comp, parentId, t))
  if (!inverse) return moved
  const change = mat3Multiply(inverse, layerWorldMatrix(comp, layer.parentId, t))
  const old = layerTransformAt(layer, t)
  const placed = mat3Multiply(mat3Multiply(change, layerLocalMatrix(old)), mat3Translate(...old.anchor))
  const next = mat3Decompose(placed)
  const frame = mat3Decompose(change)
  const expected = old.rotation + frame.rotationDeg

  // A matrix can't tell a mirrored layer from one that is turned by half, nor how one lies that is scaled to nothing.
  if (next.sx === 0) next.rotationDeg = expected
  else if (old.scale[0] * frame.sx < 0) {
    next.sx = -next.sx
    next.sy = -next.sy
    next.rotationDeg += 180
  }
  const rotation = next.rotationDeg + 360 * Math.round((expected - next.rotationDeg) / 360)

  const changes = {
    position: rewrite(roundedAll([next.x, next.y]), moveThrough(change)),
    rotation: rewrite(rounded(rotation), ({ v }) => ({ v: rounded(Number(v) + frame.rotationDeg) })),
    scale: rewrite(roundedAll([next.sx * 100, next.sy * 100]), ({ v }) => {
      const [x = 100, y = 100] = v as readonly number[]
      return { v: roundedAll([x * frame.sx, y * frame.sy]) }
    }),
  }
  return Object.entries(changes).reduce<GraphicLayer>(
    (result, [name, rule]) => updatePropertyAt(result, `transform/${name}`, rule),
    moved,
  )
}

const setParent = layerCommand<{ parentId?: string | null }>({
  id: 'layer.parent.set',
  label: 'Übergeordnete Ebene setzen',
  needs: ({ layerId, parentId }, { comp, view }) =>
    !parentId || [
      () => !wouldCreateParentCycle(comp, layerId as string, parentId as string) || REFUSALS.circle,
      () => findLayer(comp, parentId) !== null || REFUSALS.layer,
      () =>
        mat3InvertAffine(layerWorldMatrix(comp, parentId as string, viewTime(view))) !== null ||
        'Übergeordnete Ebene hat keine gültige Transformation',
    ],
  change: (layer, { parentId }, { comp, view }) =>
    reparentLayer(comp, layer, parentId || null, viewTime(view)),
})

export const parentingCommands = [setParent]
