import { clamp01 } from '@/common/basics'
import { normalizeClipRect } from '@/common/frame'
import { backThroughMatrix, savedPictureAt } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'

/** What a clip shows at a place: one colour, or a place in its picture, 0 to 1 across and down. */
export type Shown = { colour: string } | { u: number; v: number }

const inside = (at: number, from: number, length: number) => at >= from && at <= from + length

/** Tells what a clip shows at a place of the canvas, in percent; null where others are seen through it. */
export function shownBy(
  clip: TimelineClip,
  media: MediaItem | undefined,
  canvas: { width: number; height: number },
  time: number,
): (x: number, y: number) => Shown | null {
  const props = clip.props ?? {}
  const crop = normalizeClipRect(props.clipRect)
  const colour = clip.type === 'solid' ? { colour: String(props.solidColor ?? '#ff0000') } : null
  const picture = savedPictureAt(clip, colour ? null : media, canvas, time)
  const back = picture && backThroughMatrix(picture.matrix)
  const fillsFrame = Boolean((props.bgBlur as { enabled?: boolean } | undefined)?.enabled)
  return (x, y) => {
    if (crop && !(inside(x, crop.x, crop.w) && inside(y, crop.y, crop.h))) return null
    // Where nobody can say which part is there, all of the picture is taken for it.
    if (!picture || !back) return colour ?? { u: x / 100, v: y / 100 }
    const { x0, y0, x1, y1 } = picture.seen
    const place = back({ x: (x / 100 - 0.5) * canvas.width, y: (y / 100 - 0.5) * canvas.height })
    const { x: u, y: v } = place
    if (inside(u, x0, x1 - x0) && inside(v, y0, y1 - y0)) return colour ?? { u, v }
    return fillsFrame ? { u: clamp01(u), v: clamp01(v) } : null
  }
}
