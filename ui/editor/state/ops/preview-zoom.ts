import type { Point } from '@/common/project'

export const PREVIEW_ZOOM_MIN = 10
export const PREVIEW_ZOOM_MAX = 400
/** The stops of the zoom commands, in percent. */
export const PREVIEW_ZOOM_STEPS = [10, 25, 50, 75, 100, 150, 200, 400] as const
export const PAN_ZERO: Readonly<Point> = Object.freeze({ x: 0, y: 0 })

export type PreviewZoom = 'fit' | number

export function normalizePreviewZoom(value: unknown): PreviewZoom {
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return 'fit'
  return Math.round(Math.min(PREVIEW_ZOOM_MAX, Math.max(PREVIEW_ZOOM_MIN, value)) * 10) / 10
}
