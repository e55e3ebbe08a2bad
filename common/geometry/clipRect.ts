import type { ClipProps } from '@/common/project'

/** Crop rectangle in percent of the frame; `r` is a corner radius in percent of its width. */
export interface ClipRect {
  x: number
  y: number
  w: number
  h: number
  r?: number
}

const toNumber = (value: unknown) => (value == null || value === '' ? Number.NaN : Number(value))

export function normalizeClipRect(value: unknown): ClipRect | null {
  if (typeof value !== 'object' || !value) return null
  const record = value as Record<string, unknown>
  const [x, y, w, h, r] = ['x', 'y', 'w', 'h', 'r'].map((key) => toNumber(record[key])) as [
    number,
    number,
    number,
    number,
    number,
  ]
  if (![x, y, w, h].every(Number.isFinite)) return null
  return Number.isFinite(r) && r > 0 ? { x, y, w, h, r } : { x, y, w, h }
}

const short = (value: number) => Number(value.toFixed(4))

/** The clipping text of a clip's crop rectangle. Only the ratio of the two sizes counts. */
export function clipRectToCssInset(
  props: ClipProps | null | undefined,
  canvasWidth = 1920,
  canvasHeight = 1080,
): string | null {
  const rect = normalizeClipRect(props?.clipRect)
  if (!rect) return null
  const { x, y, w, h, r } = rect
  const insets = [y, 100 - x - w, 100 - y - h, x].map((share) => `${short(share)}%`).join(' ')
  const ratio = (canvasWidth || 1920) / (canvasHeight || 1080)
  return r ? `inset(${insets} round ${short(r)}% / ${short(r * ratio)}%)` : `inset(${insets})`
}

/** The rectangle in percent that a clip's picture covers on the canvas; may reach beyond it. */
export function transformToClipRect(
  props: ClipProps,
  media: { width?: number; height?: number } | null | undefined,
  canvasWidth = 1920,
  canvasHeight = 1080,
): ClipRect {
  const width = canvasWidth || 1920
  const height = canvasHeight || 1080
  const mediaWidth = media?.width || width
  const mediaHeight = media?.height || height
  const fits = [width / mediaWidth, height / mediaHeight]
  const fit = props.fitMode === 'cover' ? Math.max(...fits) : Math.min(...fits)
  const scale = (props.scale || 100) / 100
  const w = mediaWidth * fit * scale
  const h = mediaHeight * fit * scale
  const percent = (value: number, whole: number) => Number(((value / whole) * 100).toFixed(2))
  return {
    x: percent(width / 2 + (props.posX ?? 0) - w / 2, width),
    y: percent(height / 2 + (props.posY ?? 0) - h / 2, height),
    w: percent(w, width),
    h: percent(h, height),
  }
}
