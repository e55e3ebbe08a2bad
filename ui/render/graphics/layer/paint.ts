/*
 * Turns the paint of a shape into settings of a canvas context: a colour or gradient as its style,
 * and the width, joins, caps and dashes of a stroke.
 */
import {
  gradientGeometry,
  isGradientVisible,
  normalizeDashArray,
  paintToCssRgba,
  type ShapePaint,
  type StrokePaint,
} from '@/common/graphics'
import type { DrawContext } from '../canvas'

export function paintStyle(context: DrawContext, { color, gradient }: ShapePaint): string | CanvasGradient {
  if (!gradient) return color
  const geometry = gradientGeometry(gradient)
  // A gradient that cannot be seen falls back to the plain colour of its last stop, so there has
  // to be at least one stop.
  if (!isGradientVisible(geometry)) return paintToCssRgba(gradient.stops.at(-1)!)
  // Canvas reads these coordinates in the transform that holds while painting, so the matrix of
  // the shape must be set by then.
  const style =
    geometry.type === 'linear'
      ? context.createLinearGradient(geometry.x0, geometry.y0, geometry.x1, geometry.y1)
      : context.createRadialGradient(geometry.fx, geometry.fy, 0, geometry.cx, geometry.cy, geometry.r)
  for (const stop of gradient.stops) style.addColorStop(stop.offset, paintToCssRgba(stop))
  return style
}

export function strokePath(context: DrawContext, paint: StrokePaint, path: Path2D): void {
  context.strokeStyle = paintStyle(context, paint)
  // Canvas ignores a width of zero and keeps the one before; isDrawVisible drops such shape
  // strokes earlier.
  context.lineWidth = paint.width
  context.lineJoin = paint.join
  context.lineCap = paint.cap
  context.miterLimit = paint.miterLimit
  const dashes = normalizeDashArray(paint.dashes)
  context.setLineDash(dashes)
  context.lineDashOffset = dashes.length > 0 ? paint.dashOffset : 0
  context.stroke(path)
}
