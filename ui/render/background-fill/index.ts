import { clamp } from '@/common/basics'
import { croppedPart } from '@/common/geometry'
import type { ClipProps } from '@/common/project'

/** How much larger than needed the blurred fill is drawn, so that its soft edges stay outside. */
const BG_FILL_ZOOM = 1.08
/** The fill is so soft that it needs only a small canvas. */
export const BG_FILL_DOWNSCALE = 8

export const DEFAULT_BG_BLUR = { enabled: false, intensity: 50, dim: 0 }

/** What was cropped from a picture, such as black bars, is no ground beside it either. */
export function bgBlurPart(width: number, height: number, props?: ClipProps) {
  const { x, y, ...part } = croppedPart({ width, height }, { ...props, flipH: false, flipV: false })
  const [w, h] = [part.width, part.height]
  return { x: (width - w) / 2 + x, y: (height - h) / 2 + y, w, h }
}

/** Where a picture is drawn so that it covers a target, centred. */
export function bgBlurCoverRect(
  sourceWidth: number,
  sourceHeight: number,
  width: number,
  height: number,
  zoom = BG_FILL_ZOOM,
) {
  if (!sourceWidth || !sourceHeight) return { x: 0, y: 0, w: width, h: height }
  const scale = Math.max(width / sourceWidth, height / sourceHeight) * zoom
  const w = sourceWidth * scale
  const h = sourceHeight * scale
  return { x: (width - w) / 2, y: (height - h) / 2, w, h }
}

/** Blur and dimming of the fill; `scale` is that of the canvas against the frame. */
export function bgBlurCssFilter(intensity = 50, dim = 0, referenceHeight = 1080, scale = 1): string {
  const blur = referenceHeight * (0.02 + 0.04 * (clamp(intensity, 0, 100) / 100)) * scale
  const dimmed = clamp(dim, 0, 60)
  return `blur(${blur.toFixed(2)}px)${dimmed > 0 ? ` brightness(${(1 - dimmed / 100).toFixed(3)})` : ''}`
}
