/*
 * Finds the layer under a point by going through a frame from its last layer, which is on top, to
 * its first. The point is taken into each layer's own space, and for shapes once more into the
 * space of each draw, with the tolerance divided by the scale on the way. Shapes are tested by
 * their outlines and other sources by their box, and masks have the last word. What has no
 * invertible matrix can't be hit.
 */
import {
  type CompFrame,
  type FrameLayer,
  type FrameSource,
  maskCoverageAt,
  mat3InvertAffine,
  mat3TransformPoint,
  matrixMaxScale,
  type ShapeDraw,
  type TextMeasurer,
  type Vec2,
} from '@/common/graphics'
import { isDrawVisible, layerContentBounds, pageTextMeasurer } from '@/ui/render/graphics'
import { flattenBezierPath, nearPolyline, pointInMerge, pointInPaths } from './outline'

/** Null objects show nothing, so a square of this size stands for them. */
const NULL_LAYER_HIT_SIZE = 24

export function layerHitBounds(source: FrameSource, measure: TextMeasurer = pageTextMeasurer()) {
  const half = NULL_LAYER_HIT_SIZE / 2
  if (source.kind === 'null') return { x: -half, y: -half, w: NULL_LAYER_HIT_SIZE, h: NULL_LAYER_HIT_SIZE }
  return layerContentBounds(source, measure)
}

function hitTestDraw(draw: ShapeDraw, layerPoint: Vec2, tolerance: number): boolean {
  const { matrix, paint, paths, merge } = draw
  const inverse = isDrawVisible(draw) && mat3InvertAffine(matrix)
  if (!inverse) return false
  const point = mat3TransformPoint(inverse, layerPoint)
  // The distance is measured before the matrix applies: at a scale of 2, a tolerance of 4 becomes
  // a reach of 2.
  const reach = tolerance / matrixMaxScale(matrix)
  const isNear = (distance: number, isMeant = (_closed: boolean) => true) =>
    paths.some(
      (path) =>
        path.vertices.length >= 2 &&
        isMeant(path.closed) &&
        nearPolyline(flattenBezierPath(path), point, distance),
    )
  if (paint.type === 'stroke') return isNear(Math.max(0, paint.width) / 2 + reach)
  if (merge) return pointInMerge(paths, merge, point, paint.rule)
  // An open path may enclose next to nothing, so being near its line counts as well. Closed paths
  // count only inside.
  return pointInPaths(paths, point, paint.rule) || isNear(reach, (closed) => !closed)
}

function layerHitTest({ source, masks }: FrameLayer, point: Vec2, tolerance: number, measure: TextMeasurer) {
  const isHit = () => {
    if (source.kind === 'shape') return source.draws.some((draw) => hitTestDraw(draw, point, tolerance))
    const box = layerHitBounds(source, measure)
    if (!box) return false
    const [x, y] = [point[0] - box.x, point[1] - box.y]
    return x >= 0 && x <= box.w && y >= 0 && y <= box.h
  }
  // Any coverage above zero is enough, so the faint part of a soft mask edge can still be clicked.
  return isHit() && (masks.length === 0 || maskCoverageAt(masks, ...point) > 0)
}

interface HitOptions {
  /** Pixels of the composition. */
  tolerance?: number
  exclude?: ReadonlySet<string>
  measure?: TextMeasurer
}

/** The topmost layer at a point of the composition. */
export function hitTestLayers(
  { layers }: CompFrame,
  point: Vec2,
  { tolerance = 4, exclude, measure = pageTextMeasurer() }: HitOptions = {},
): string | null {
  for (const layer of layers.toReversed()) {
    // Exclusion is checked against this id too, so a folded precomposition is excluded as a whole,
    // by its own id.
    const id = layer.collapsedFrom?.id ?? layer.id
    if (layer.isMatteSource || exclude?.has(id)) continue
    const inverse = mat3InvertAffine(layer.world)
    if (!inverse) continue
    const own = mat3TransformPoint(inverse, point)
    if (layerHitTest(layer, own, tolerance / matrixMaxScale(layer.world), measure)) return id
  }
  return null
}
