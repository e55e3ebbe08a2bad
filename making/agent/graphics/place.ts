import {
  type GraphicCompBody,
  type GraphicLayer,
  layerValueAt,
  layerWorldMatrix,
  mat3InvertAffine,
  mat3TransformPoint,
  shapeBoxSizeAt,
  shapeHandleTargets,
  type Vec2,
} from '@/common/graphics'

type Layers = Pick<GraphicCompBody, 'layers'>

const pairAt = (layer: GraphicLayer, path: string, t: number): Vec2 => {
  const value = layerValueAt(layer, path, t)
  return Array.isArray(value) ? [value[0] ?? 0, value[1] ?? 0] : [0, 0]
}

/** What a layer measures; words and helpers have no size of their own. */
export function layerSizeAt(layer: GraphicLayer, t: number): Vec2 | null {
  if (layer.kind === 'shape') return shapeBoxSizeAt(layer, shapeHandleTargets(layer).box, t)
  return layerValueAt(layer, 'contents/size', t) === null ? null : pairAt(layer, 'contents/size', t)
}

/** The middle of a layer in pixels of the picture, also when it hangs on another one. */
function layerCentreAt(comp: Layers, layer: GraphicLayer, t: number): Vec2 {
  const [x, y] = pairAt(layer, 'transform/position', t)
  const [ax, ay] = pairAt(layer, 'transform/anchor', t)
  return mat3TransformPoint(layerWorldMatrix(comp, layer.parentId, t), [x - ax, y - ay])
}

/** The position that brings a layer's middle to a place of the picture. */
export function positionForCentre(comp: Layers, layer: GraphicLayer, centre: Vec2, t: number): Vec2 {
  const inverse = mat3InvertAffine(layerWorldMatrix(comp, layer.parentId, t))
  const [x, y] = inverse ? mat3TransformPoint(inverse, centre) : centre
  const [ax, ay] = pairAt(layer, 'transform/anchor', t)
  return [x + ax, y + ay]
}

/** A layer's box in pixels of the picture. */
export function layerBoxAt(comp: Layers, layer: GraphicLayer, t: number) {
  const [w, h] = layerSizeAt(layer, t) ?? [0, 0]
  const [cx, cy] = layerCentreAt(comp, layer, t)
  return { x: cx - w / 2, y: cy - h / 2, w, h, cx, cy }
}
