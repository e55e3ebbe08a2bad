import { normalizeClipRect, transformToClipRect } from '@/common/frame'
import type { MediaItem, TimelineClip } from '@/common/project'

/** What a clip shows at a place: one colour, or a place in its picture, 0 to 1 across and down. */
export type Shown = { colour: string } | { u: number; v: number }

const inside = (at: number, from: number, length: number) => at >= from && at <= from + length
const held = (share: number) => Math.min(1, Math.max(0, share))

/** Tells what a clip shows at a place of the canvas, in percent; null where others are seen through it. */
export function shownBy(
  clip: TimelineClip,
  media: MediaItem | undefined,
  canvas: { width: number; height: number },
): (x: number, y: number) => Shown | null {
  const props = clip.props ?? {}
  const crop = normalizeClipRect(props.clipRect)
  const picture = transformToClipRect(props, media, canvas.width, canvas.height)
  const fillsFrame = Boolean((props.bgBlur as { enabled?: boolean } | undefined)?.enabled)
  return (x, y) => {
    if (crop && !(inside(x, crop.x, crop.w) && inside(y, crop.y, crop.h))) return null
    if (clip.type === 'solid') return { colour: String(props.solidColor ?? '#ff0000') }
    const [u, v] = [(x - picture.x) / picture.w, (y - picture.y) / picture.h]
    if (inside(u, 0, 1) && inside(v, 0, 1)) return { u, v }
    return fillsFrame ? { u: held(u), v: held(v) } : null
  }
}
