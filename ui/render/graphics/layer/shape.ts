/*
 * Paints the fills and strokes of a shape layer in the order they are given. Draws that cannot be
 * seen are skipped, merged fills go through scratch canvases, and the rest is painted directly
 * under a matrix and alpha of its own. Strokes are split further, since tapered lines are filled
 * as outlines.
 */
import {
  type FillPaint,
  hasTaper,
  type Mat3,
  mat3Multiply,
  matrixMaxScale,
  type ShapeDraw,
  taperedStrokeOutline,
  taperedWidth,
} from '@/common/graphics'
import { canvasPath, type DrawContext, setMatrix } from '../canvas'
import { MergedFill, type Scratch } from './merge'
import { paintStyle, strokePath } from './paint'

export const isDrawVisible = ({ opacity, paint }: ShapeDraw): boolean =>
  opacity > 0 && paint.opacity > 0 && (paint.type === 'fill' || paint.width > 0)

function paintDraw(context: DrawContext, { paths, paint }: ShapeDraw, matrix: Mat3) {
  const kept = paths.filter(({ vertices }) => vertices.length > 0)
  if (kept.length === 0) return
  if (paint.type === 'fill') {
    context.fillStyle = paintStyle(context, paint)
    context.fill(canvasPath(kept), paint.rule)
    return
  }
  // A taper needs two ends, so closed paths keep their plain stroke even when the paint has one.
  const tapered = hasTaper(paint.taper) ? kept.filter(({ closed }) => !closed) : []
  if (tapered.length > 0) {
    // A quarter of a pixel, in units of the shape: at a scale of 2 it is 0.125.
    const tolerance = 0.25 / matrixMaxScale(matrix)
    const outlines = tapered.flatMap((path) =>
      taperedStrokeOutline(path, taperedWidth(paint), tolerance, paint),
    )
    context.fillStyle = paintStyle(context, paint)
    context.fill(canvasPath(outlines), 'nonzero')
  }
  const plain = kept.filter((path) => !tapered.includes(path))
  if (plain.length > 0) strokePath(context, paint, canvasPath(plain))
}

export function paintShapeDraws(
  context: DrawContext,
  draws: readonly ShapeDraw[],
  base: Mat3,
  scratch?: Scratch,
): void {
  const layerAlpha = context.globalAlpha
  for (const draw of draws) {
    if (!isDrawVisible(draw)) continue
    const matrix = mat3Multiply(base, draw.matrix)
    // The division by 100 happens once for both opacities: 50 and 0.5 under a layer alpha of 1
    // give 0.25.
    const alpha = (layerAlpha * draw.opacity * draw.paint.opacity) / 100
    // Without scratch canvases a merged fill is painted like any other, with its paths in one
    // fill.
    if (draw.merge && draw.paint.type === 'fill' && scratch) {
      new MergedFill(draw as ShapeDraw & { paint: FillPaint }, matrix, context.canvas, scratch).paint(
        context,
        alpha,
      )
      continue
    }
    context.save()
    setMatrix(context, matrix)
    context.globalAlpha = alpha
    paintDraw(context, draw, matrix)
    context.restore()
  }
}
