import { captionAnchorFromPoint, DEFAULT_CAPTION_PLACEMENT, type ResponsiveAnchor } from '@/common/captions'
import { type CaptionRequest, numberIn } from './request'

const CENTRED = { anchorX: 'center', marginX: 0 } as const

/** Lines that begin below each other, so far from the left side. */
export function leftMargin({ align_left_pct }: CaptionRequest): number | null {
  const margin = numberIn(align_left_pct) ?? 0
  return margin > 0 && margin < 45 ? margin : null
}

/** Where a caption hangs: at the wished point, at a height of the reference, or where captions usually are. */
export function placementOf(wish: CaptionRequest, height: number | null): ResponsiveAnchor {
  const anchor = heightOf(wish, height)
  // Their box reaches as far to the right.
  return leftMargin(wish) === null ? anchor : { ...anchor, ...CENTRED }
}

function heightOf({ at, position, earlier }: CaptionRequest, height: number | null): ResponsiveAnchor {
  const point = captionAnchorFromPoint(at)
  if (point) return point
  if (height !== null) return { anchorY: 'top', marginY: Math.round(height * 1000) / 10, ...CENTRED }
  if (earlier?.place && !position) return earlier.place
  const word = String(position ?? '').toLowerCase()
  if (/^(?:cent|mid|mitt)/.test(word)) return { anchorY: 'center', marginY: 0, ...CENTRED }
  if (/^(?:top|oben)/.test(word)) return { anchorY: 'top', marginY: 14, ...CENTRED }
  return { ...DEFAULT_CAPTION_PLACEMENT }
}
