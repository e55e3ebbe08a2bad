import { clamp, numberOr, tenths } from '@/common/basics'
import { croppedPart, type Size } from '@/common/geometry'
import { drawnPicture, isFree } from '@/common/layout'
import type { ClipProps, MediaItem, TimelineClip } from '@/common/project'

/** Share of the frame up to which a picture was laid into it, and is no film that was moved a little. */
const WIDEST_INSET = 0.5

/**
 * Where a small picture within another lies in a frame of another size: what its crop leaves of it is as near to its
 * side as before, also where it takes up more of the width; null for all others. Its height goes with the frame, so
 * that it stays inside also when it is told to fill its place, or takes up more of the height.
 */
export function insetInFormat(
  clip: TimelineClip,
  medium: Partial<MediaItem> = {},
  from: Size,
  to: Size,
): ClipProps | null {
  const { width, height } = medium
  const { props = {} } = clip
  const { posX = 0, posY = 0, scale, rotation, clipRect } = props
  // One that is limited to a box stays in the middle of that.
  const isHeld = !isFree(clip) || rotation || clipRect
  if (!width || !height || isHeld || (!posX && !posY)) return null
  const sizeIn = (frame: Size) => {
    const picture = drawnPicture(clip, { width, height }, frame)
    const share = numberOr(scale, 100) / 100
    return { width: picture.width * share, height: picture.height * share }
  }
  const sizes = [sizeIn(from), sizeIn(to)] as const
  const isInset = [from, to].every(
    (frame, i) =>
      sizes[i]!.width <= WIDEST_INSET * frame.width && sizes[i]!.height <= WIDEST_INSET * frame.height,
  )
  if (!isInset) return null
  const [before, after] = [croppedPart(sizes[0], props), croppedPart(sizes[1], props)]
  const grown = (to.width - after.width) / (from.width - before.width)
  const room = (to.height - after.height) / 2
  const wasInside = Math.abs(posY + before.y) <= (from.height - before.height) / 2 + 1
  const y = (posY * to.height) / from.height + after.y
  return {
    posX: tenths((posX + before.x) * grown - after.x),
    posY: tenths((wasInside ? clamp(y, -room, room) : y) - after.y),
  }
}
