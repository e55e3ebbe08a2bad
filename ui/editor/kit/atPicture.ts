import { numberOr, tenths } from '@/common/basics'
import type { Rect } from '@/common/geometry'
import { propsAt } from '@/common/keyframes'
import type { ClipProps, TimelineClip } from '@/common/project'
import { titleHeight } from '@/common/titles'
import type { NewFormat } from './newFormat'

/** How high a name stands at the edge of a small picture, whose boxes in both frames are known; null for all others. */
export function atPicture(
  title: TimelineClip,
  [old, now]: [Rect, Rect],
  format: NewFormat,
): ClipProps | null {
  const { from, to, finer, measure } = format
  const { posX, posY } = propsAt(title, title.duration / 2) ?? {}
  const [x, y] = [50 + (100 * numberOr(posX)) / from.width, 50 + (100 * numberOr(posY)) / from.height]
  const edge = (box: Rect) => box.y + (y > old.y + old.h / 2 ? box.h : 0)
  const apart = ((y - edge(old)) / 100) * from.height
  const isNear = Math.abs(x - old.x - old.w / 2) < old.w / 4 && Math.abs(apart) < titleHeight(title, measure)
  return isNear ? { posY: tenths((edge(now) / 100 - 0.5) * to.height + apart * finer) } : null
}
