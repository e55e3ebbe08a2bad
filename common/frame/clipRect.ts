import { thousandths } from '@/common/basics'
import type { Rect, Size } from '@/common/geometry'
import type { ClipProps, Point } from '@/common/project'

/** The part of the frame that a clip shows, in percent; `r` is the corners' radius in percent of the width. */
export interface ClipRect extends Rect {
  r?: number
}

const number = (value: unknown): number =>
  value === undefined || value === null || value === '' ? Number.NaN : Number(value)

export function normalizeClipRect(value: unknown): ClipRect | null {
  if (typeof value !== 'object' || value === null) return null
  const { x, y, w, h, r } = value as Record<string, unknown>
  const rect = { x: number(x), y: number(y), w: number(w), h: number(h) }
  if (!Object.values(rect).every(Number.isFinite)) return null
  const radius = number(r)
  return Number.isFinite(radius) && radius > 0 ? { ...rect, r: radius } : rect
}

/** Percent of the frame's width or height from which on a part counts as reaching from edge to edge. */
const ALL = 99

/**
 * The part of the frame that a clip is limited to, where it stands free like a picture in the picture: it goes along
 * with the clip. Within one that reaches from edge to edge, as in a split frame, the picture is moved.
 */
export function freePartOf(props: ClipProps | null | undefined): ClipRect | null {
  const part = normalizeClipRect(props?.clipRect)
  return part && part.w < ALL && part.h < ALL ? part : null
}

/** Where a part of the frame lies when it is moved and scaled with its clip. */
export const movedPart = (
  { x, y, w, h, r }: ClipRect,
  { a, d, e, f }: Pick<DOMMatrix, 'a' | 'd' | 'e' | 'f'>,
  canvas: Size,
): ClipRect => ({
  x: thousandths(a * x + (100 * e) / canvas.width),
  y: thousandths(d * y + (100 * f) / canvas.height),
  w: thousandths(a * w),
  h: thousandths(d * h),
  ...(r && { r: thousandths(a * r) }),
})

/** Whether a clip may be seen at a place of the frame, in pixels from its upper left corner. */
export function isInClipRect(
  props: ClipProps | null | undefined,
  { x, y }: Point,
  { width, height }: Size,
): boolean {
  const rect = normalizeClipRect(props?.clipRect)
  if (!rect) return true
  const isWithin = (share: number, from: number, length: number) =>
    100 * share >= from && 100 * share <= from + length
  return isWithin(x / width, rect.x, rect.w) && isWithin(y / height, rect.y, rect.h)
}

const percent = (value: number) => `${Number(value.toFixed(4))}%`

/** The clipping text of the style sheet; only the ratio of the canvas size matters. */
export function clipRectToCssInset(
  props: ClipProps | null | undefined,
  canvasWidth = 1920,
  canvasHeight = 1080,
): string | null {
  const rect = normalizeClipRect(props?.clipRect)
  if (!rect) return null
  const { x, y, w, h, r } = rect
  const insets = [y, 100 - x - w, 100 - y - h, x].map(percent).join(' ')
  if (!r) return `inset(${insets})`
  return `inset(${insets} round ${percent(r)} / ${percent((r * (canvasWidth || 1920)) / (canvasHeight || 1080))})`
}
