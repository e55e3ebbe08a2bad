import { numberOr } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { drawnPicture } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'
import { isFree } from './titles'

/** Share of the frame up to which a picture was laid into it, and is no film that was moved a little. */
const WIDEST_INSET = 0.5

/**
 * How much further from the middle a small picture within another lies in a frame of another size: as near to
 * its corner as before, also where it takes up more of the frame; null for all others.
 */
export function insetInFormat(
  clip: TimelineClip,
  medium: Partial<MediaItem> = {},
  from: Size,
  to: Size,
): Size | null {
  const { width, height } = medium
  const { scale, rotation } = clip.props ?? {}
  if (!width || !height || !isFree(clip) || rotation) return null
  const sizeIn = (frame: Size) => {
    const picture = drawnPicture(clip, { width, height }, frame)
    const share = numberOr(scale, 100) / 100
    return { width: picture.width * share, height: picture.height * share }
  }
  const [before, after] = [sizeIn(from), sizeIn(to)]
  const sides = ['width', 'height'] as const
  const isInset = sides.every(
    (side) => before[side] <= WIDEST_INSET * from[side] && after[side] <= WIDEST_INSET * to[side],
  )
  const grown = (side: keyof Size) => (to[side] - after[side]) / (from[side] - before[side])
  return isInset ? { width: grown('width'), height: grown('height') } : null
}
