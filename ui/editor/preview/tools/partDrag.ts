import { clamp, hundredths } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { fitOf, hiddenRoom, newShapeOf, shownPart } from '@/common/layout'
import type { ClipProps, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

/** Whether some of a clip's picture lies beyond the frame that it fills. */
export function hasHiddenPart({ props, mediaItem }: ActiveClip, canvas: Size): boolean {
  if (fitOf({ props }) !== 'cover' || newShapeOf({ props })) return false
  if (!mediaItem?.width || !mediaItem.height) return false
  const { width, height } = hiddenRoom({ width: mediaItem.width, height: mediaItem.height }, canvas)
  return Math.max(width, height) > 1
}

/** The picture follows the hand inside of the frame, as far as there is some. */
export function draggedPart(clip: ActiveClip, way: Point, canvas: Size): ClipProps {
  const { width = canvas.width, height = canvas.height } = clip.mediaItem ?? {}
  const [part, room] = [shownPart(clip), hiddenRoom({ width, height }, canvas)]
  const along = (at: number, by: number, length: number) =>
    length > 1 ? hundredths(clamp(at - (100 * by) / length, 0, 100)) : at
  return { fitX: along(part.x, way.x, room.width), fitY: along(part.y, way.y, room.height) }
}
