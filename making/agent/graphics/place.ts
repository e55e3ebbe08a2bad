import {
  findShapeItem,
  type GraphicCompBody,
  type GraphicLayer,
  layerPropertyAt,
  layerValueAt,
  layerWorldMatrix,
  mat3InvertAffine,
  mat3TransformPoint,
  type ShapeOutlineItem,
  shapeBoxSizeAt,
  shapeContentsOutline,
  shapeHandleTargets,
  timeSeen,
  type Vec2,
} from '@/common/graphics'
import type { ShapeKind } from '../shapes/tables'

const KINDS: Readonly<Record<string, ShapeKind>> = {
  rect: 'rectangle',
  ellipse: 'ellipse',
  star: 'star',
  polygon: 'polygon',
}

export function graphicShapeKind({ source }: GraphicLayer): ShapeKind {
  const shape = source?.shape
  if (!shape) return 'rectangle'
  return KINDS[shape.type] ?? (shape.closed ? 'path' : 'line')
}

const spaceOf = (comp: GraphicCompBody, layer: GraphicLayer, t: number) =>
  layerWorldMatrix(comp, layer.parentId, timeSeen(comp, layer, t))

const pairAt = (layer: GraphicLayer, path: string, t: number): Vec2 => {
  const value = layerValueAt(layer, path, t)
  return Array.isArray(value) ? [value[0] ?? 0, value[1] ?? 0] : [0, 0]
}

const pathsIn = (items: readonly ShapeOutlineItem[]): string[] =>
  items.flatMap(({ kind, path, items: inner = [] }) => (kind === 'path' ? [path] : pathsIn(inner)))

/** Where a layer keeps how large it is; a path can have several outlines, such as a hole. */
export function sizesOf(layer: GraphicLayer) {
  const { box } = shapeHandleTargets(layer)
  const plain = { mode: 'size', paths: ['contents/size'] } as const
  if (box?.mode !== 'path') return [box ?? plain]
  return pathsIn(shapeContentsOutline(layer).items).map((path) => ({ ...box, paths: [`${path}/path`] }))
}

/** Where layers that are no shapes keep their colour. */
export const COLOR_PATHS: Readonly<Record<string, string>> = { solid: 'contents/color', text: 'text/color' }

export const gradientIn = (layer: GraphicLayer): string | undefined =>
  findShapeItem(shapeContentsOutline(layer).items, (kind) => kind === 'gfill')?.item.path

/** How much larger a size is seen than it is kept: by its layer and the groups around it. What scales them over time is a move. */
function growthOf(layer: GraphicLayer, path: string, t: number): Vec2 {
  const groups = path.split('/items/').slice(0, -1)
  const around = groups.map((_, depth) => `${groups.slice(0, depth + 1).join('/items/')}/`)
  return ['', ...around].reduce<Vec2>(
    ([x, y], group) => {
      const scale = `${group}transform/scale`
      const [sx, sy] = layerPropertyAt(layer, scale)?.keys.length === 0 ? pairAt(layer, scale, t) : [100, 100]
      return [Math.abs((x * sx) / 100), Math.abs((y * sy) / 100)]
    },
    [1, 1],
  )
}

/**
 * What a layer measures in the picture, as what it hangs on stands at the time `seen`; words and helpers have no size of
 * their own.
 */
export function layerSizeAt(comp: GraphicCompBody, layer: GraphicLayer, t: number, seen = t): Vec2 | null {
  const sizes = sizesOf(layer).flatMap((part) => {
    const [growth, size] = [growthOf(layer, part.paths[0]!, t), shapeBoxSizeAt(layer, part, t)]
    return size ? [size.map((side, axis) => side * growth[axis]!)] : []
  })
  const [a, b, , c, d] = spaceOf(comp, layer, seen)
  const around = [Math.hypot(a, c), Math.hypot(b, d)] as const
  const along = (axis: 0 | 1) => around[axis] * Math.max(...sizes.map((size) => size[axis]!))
  return sizes.length > 0 ? [along(0), along(1)] : null
}

/** The position that brings a layer's middle to a place of the picture. */
export function positionForCentre(comp: GraphicCompBody, layer: GraphicLayer, centre: Vec2, t: number): Vec2 {
  const inverse = mat3InvertAffine(spaceOf(comp, layer, t))
  const [x, y] = inverse ? mat3TransformPoint(inverse, centre) : centre
  const [ax, ay] = pairAt(layer, 'transform/anchor', t)
  return [x + ax, y + ay]
}

/** A layer's box in pixels of the picture, as what it hangs on stands at the time `seen`. */
export function layerBoxAt(comp: GraphicCompBody, layer: GraphicLayer, t: number, seen = t) {
  const [w, h] = layerSizeAt(comp, layer, t, seen) ?? [0, 0]
  const [x, y] = pairAt(layer, 'transform/position', t)
  const [ax, ay] = pairAt(layer, 'transform/anchor', t)
  const [cx, cy] = mat3TransformPoint(spaceOf(comp, layer, seen), [x - ax, y - ay])
  return { x: cx - w / 2, y: cy - h / 2, w, h, cx, cy }
}
