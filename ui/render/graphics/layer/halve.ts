import type { Mat3 } from '@/common/graphics'
import { type CreateCanvas, context2d } from '../canvas'
import type { LayerRaster } from './cache'

/** How often a canvas itself would halve a layer before it draws it so small. */
export function halvingsFor([a, b, , c, d]: Mat3, scale: number): number {
  const seen = Math.sqrt(Math.hypot(a, c) * Math.hypot(b, d)) / scale
  return seen > 0 && Number.isFinite(seen) ? Math.max(0, Math.min(6, Math.floor(-Math.log2(seen) - 0.5))) : 0
}

/** Halved once and for all, where a canvas would do it each time. */
export function reduced(drawn: LayerRaster, halvings: number, create: CreateCanvas): LayerRaster {
  let { canvas, s } = drawn
  for (let i = 0; i < halvings; i++) {
    const half = create(Math.ceil(canvas.width / 2), Math.ceil(canvas.height / 2))
    const context = context2d(half)
    context.imageSmoothingQuality = 'low'
    context.drawImage(canvas, 0, 0, canvas.width / 2, canvas.height / 2)
    canvas = half
    s /= 2
  }
  return { canvas, bounds: drawn.bounds, s }
}
