import type { AppliedStyle } from '@/common/graphics'
import { context2d, type DrawCanvas } from '../canvas'
import { applyLayerStyles, type SourceBox } from './painters'

export function applyLayerStylesToCanvas(
  canvas: DrawCanvas,
  styles: readonly AppliedStyle[],
  scale: number,
  box: SourceBox,
): void {
  const { width, height } = canvas
  if (styles.length === 0 || width === 0 || height === 0) return
  const context = context2d(canvas)
  const image = context.getImageData(0, 0, width, height)
  applyLayerStyles(image.data, width, height, styles, scale, box)
  context.putImageData(image, 0, 0)
}
