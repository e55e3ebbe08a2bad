import { fitInto, type Size } from '@/common/geometry'
import type { TimelineClip } from '@/common/project'
import { partShift } from './shownPart'

type Fitted = Pick<TimelineClip, 'props'>

/** Whether a picture fills the frame or is shown whole in it. */
export const fitOf = ({ props }: Fitted) => (props?.fitMode === 'cover' ? 'cover' : 'contain')

export interface FittedPicture extends Size {
  /** Of its middle, from the frame's. */
  x: number
  y: number
}

/** Where all of a clip's picture lies in the clip's own frame. What reaches over the edges there is never seen. */
export const fittedPicture = (clip: Fitted, medium: Size, frame: Size): FittedPicture => ({
  ...fitInto(medium, frame, fitOf(clip)),
  ...partShift(clip, medium, frame),
})

/** The part of it that is drawn: what fills a frame is cut off at its edges, and moves with the clip. */
export function drawnPicture(clip: Fitted, medium: Size, frame: Size): Size {
  const { width, height } = fitInto(medium, frame, fitOf(clip))
  return { width: Math.min(width, frame.width), height: Math.min(height, frame.height) }
}
