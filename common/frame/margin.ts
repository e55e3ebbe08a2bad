import { clamp } from '@/common/basics'
import { finerThanHd, type Size } from '@/common/geometry'
import type { ClipProps, TimelineClip } from '@/common/project'

/** What is free between a clip and the edge that holds it, in percent of the frame. */
export const FREE_MARGIN = 5
export const MIDDLE_MARGIN = 50

/** From the edge to the clip's middle, so that all of it is seen; of a cropped one, what is left lies beside that. */
export const marginFor = (length: number | undefined, side: number, aside = 0) =>
  length ? clamp(Math.round(((length / 2 + aside) / side) * 100) + FREE_MARGIN, 0, MIDDLE_MARGIN) : 0

/** Letters, stickers and shapes are measured for HD: a finer film has them larger, unless somebody chose how large. */
export const scaleInFrame = ({ props = {} }: Pick<TimelineClip, 'props'>, frame: Size): ClipProps =>
  (props.scale ?? 100) === 100 && finerThanHd(frame) > 1
    ? { scale: Math.round(100 * finerThanHd(frame)) }
    : {}
