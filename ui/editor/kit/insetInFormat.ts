import { clamp, numberOr, tenths, thousandths } from '@/common/basics'
import { type ClipRect, freePartOf } from '@/common/frame'
import type { Size } from '@/common/geometry'
import { drawnPicture, fitOf, isFree } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'
import { boxOf, isSmallPicture } from './enlarged'
import type { Frames } from './newFormat'

/** The part of a picture that its box leaves, in whole pixels from the picture's middle: boxes are rounded. */
const boxedPart = ({ x, y, w, h }: ClipRect, { posX = 0, posY = 0 }: ClipProps, { width, height }: Size) => ({
  width: (w * width) / 100,
  height: (h * height) / 100,
  x: Math.round(((x + w / 2) / 100 - 0.5) * width - numberOr(posX)),
  y: Math.round(((y + h / 2) / 100 - 0.5) * height - numberOr(posY)),
})

/**
 * Where a small picture within another lies in a frame of another size: what is seen of it is as near to its side as
 * before, also where it takes up more of the width; null for all others. Its height goes with the frame, so that it
 * stays inside also when it is told to fill its place, or takes up more of the height. A box that people drew around
 * it, often for its round corners, goes along at any size.
 */
export function insetInFormat(
  clip: TimelineClip,
  medium: Partial<Size>,
  { from, to }: Frames,
): ClipProps | null {
  const { width, height } = medium
  const { props = {} } = clip
  const { posX = 0, posY = 0, scale, rotation } = props
  // One that a plan limited to a box stays in the middle of that.
  const box = clip.planName === undefined && fitOf(clip) === 'contain' ? freePartOf(props) : null
  const isHeld = !isFree(clip) || (props.clipRect && (!box || rotation))
  if (!width || !height || isHeld || (!posX && !posY && !box)) return null
  const zoom = numberOr(scale, 100) / 100
  const [old, now] = [from, to].map((frame) => drawnPicture(clip, { width, height }, frame)) as [Size, Size]
  const size = now.width / old.width
  const boxed = box && boxedPart(box, props, from)
  const before = boxed ?? boxOf(props, old, zoom)
  // Turned, a small one may be wider than the frame.
  if (box ? !zoom : !isSmallPicture(clip) || before.width > from.width / 2 + 1) return null
  const after = boxed
    ? { width: size * boxed.width, height: size * boxed.height, x: size * boxed.x, y: size * boxed.y }
    : boxOf(props, now, zoom)
  const grown = (to.width - after.width) / (from.width - before.width)
  const room = (to.height - after.height) / 2
  const wasInside = Math.abs(posY + before.y) <= (from.height - before.height) / 2 + 1
  const y = (posY * to.height) / from.height + after.y
  const place = {
    posX: tenths((posX + before.x) * grown - after.x),
    posY: tenths((wasInside ? clamp(y, -room, room) : y) - after.y),
  }
  if (!box) return place
  const share = (length: number, whole: number) => thousandths((100 * length) / whole)
  const clipRect = {
    x: share(to.width / 2 + place.posX + after.x - after.width / 2, to.width),
    y: share(to.height / 2 + place.posY + after.y - after.height / 2, to.height),
    w: share(after.width, to.width),
    h: share(after.height, to.height),
    ...(box.r && { r: share((box.r * size * from.width) / 100, to.width) }),
  }
  return { ...place, clipRect }
}
