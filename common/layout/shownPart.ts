import { clamp } from '@/common/basics'
import { fitInto, type Size } from '@/common/geometry'
import type { Point, QualitySettings, TimelineClip } from '@/common/project'

const MIDDLE: Point = { x: 50, y: 50 }

/** Which part is seen of a picture that fills the frame: 0 its left or upper end, 100 the other one. */
export function shownPart({ props = {} }: Pick<TimelineClip, 'props'>): Point {
  const isReframed = (props.quality as QualitySettings | undefined)?.autoReframe?.enabled
  if (props.fitMode !== 'cover' || isReframed) return MIDDLE
  const at = (value: unknown) => clamp(Number(value ?? 50) || 0, 0, 100)
  return { x: at(props.fitX), y: at(props.fitY) }
}

/** What of a picture that fills the frame lies beyond its edges. */
export function hiddenRoom(medium: Size, frame: Size): Size {
  const picture = fitInto(medium, frame, 'cover')
  return { width: picture.width - frame.width, height: picture.height - frame.height }
}

/** How far the middle of the picture lies from the frame's. */
export function partShift(clip: Pick<TimelineClip, 'props'>, medium: Size, frame: Size): Point {
  const [part, room] = [shownPart(clip), hiddenRoom(medium, frame)]
  return { x: room.width * (0.5 - part.x / 100), y: room.height * (0.5 - part.y / 100) }
}
