import { numberOr, tenths } from '@/common/basics'
import { croppedPart, type Size } from '@/common/geometry'
import { drawnPicture } from '@/common/layout'
import type { ClipProps, MediaItem, TimelineClip } from '@/common/project'
import { isFree } from './titles'

/** Share of the frame up to which a picture was laid into it, and is no film that was moved a little. */
const WIDEST_INSET = 0.5

/**
 * Where a small picture within another lies in a frame of another size: what its crop leaves of it is as near to its
 * corner as before, also where it takes up more of the frame; null for all others.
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
  const grown = (side: keyof Size) => (to[side] - after[side]) / (from[side] - before[side])
  return {
    posX: tenths((posX + before.x) * grown('width') - after.x),
    posY: tenths((posY + before.y) * grown('height') - after.y),
  }
}
