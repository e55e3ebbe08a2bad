import type { Rect } from '@/common/geometry'
import {
  findProperty,
  type GraphicCompBody,
  type GraphicLayer,
  layerWorldMatrix,
  mat3InvertAffine,
  mat3TransformPoint,
  shiftPointValues,
  type Vec2,
} from '@/common/graphics'

const SMALLEST = 10

/** The sides of a handle: −1 is the left or upper edge, 1 the right or lower one. */
export type BoxHandle = readonly [x: -1 | 0 | 1, y: -1 | 0 | 1]

/** One side of the frame under the pointer, the opposite one where it was. */
function resizedSide(length: number, side: -1 | 0 | 1, pointer: number): [length: number, shift: number] {
  if (side === 0) return [length, 0]
  const fixed = (-side * length) / 2
  const next = Math.max(SMALLEST, Math.round((pointer - fixed) * side))
  return [next, fixed + (side * next) / 2]
}

interface BoxResize {
  compId: string
  comp: GraphicCompBody
  layer: GraphicLayer
  /** As it was when the drag began, like the layer. */
  box: Pick<Rect, 'w' | 'h'>
  t: number
  handle: BoxHandle
  /** In the composition. */
  pointer: Vec2
}

/** Resizes a text's frame; its anchor follows, since the frame always lies around the layer's origin. */
export function textBoxResizeCommands({ compId, comp, layer, box, t, handle, pointer }: BoxResize) {
  const inverse = mat3InvertAffine(layerWorldMatrix(comp, layer.id, t))
  if (!inverse) return []
  const [x, y] = mat3TransformPoint(inverse, pointer)
  const [w, dx] = resizedSide(box.w, handle[0], x)
  const [h, dy] = resizedSide(box.h, handle[1], y)
  const own = { compId, layerId: layer.id }
  const path = 'transform/anchor'
  const commands: { id: string; params: object }[] = [
    { id: 'prop.set', params: { ...own, path: 'text/box', value: [w, h] } },
  ]
  const anchor = findProperty(layer, path)
  if (!anchor) return commands
  const { value, keys } = shiftPointValues(anchor, [dx, dy])
  const moved =
    keys.length > 0
      ? {
          id: 'prop.setKeyValues',
          params: { ...own, path, values: Object.fromEntries(keys.map(({ id, v }) => [id, v])) },
        }
      : { id: 'prop.set', params: { ...own, path, value, t } }
  return [...commands, moved]
}
