import { fitInto, type Size } from '@/common/geometry'
import type { TimelineClip } from '@/common/project'
import { newShapeOf } from './reframe'
import { partShift } from './shownPart'

type Fitted = Pick<TimelineClip, 'props'>

/**
 * Whether a picture fills the frame or is shown whole in it. One that another format is cut out of has to be there
 * whole: what is cut out may lie beyond the frame's edges.
 */
export const fitOf = (clip: Fitted) =>
  clip.props?.fitMode === 'cover' && !newShapeOf(clip) ? 'cover' : 'contain'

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

/** What is seen whole in its frame, as crops count it; null for a picture that fills that. */
export const wholePictureOf = (clip: Fitted, medium: Size | null): Size | null =>
  newShapeOf(clip) ?? (fitOf(clip) === 'cover' ? null : medium)

/** The part of it that is drawn: what fills a frame is cut off at its edges, and moves with the clip. */
export function drawnPicture(clip: Fitted, medium: Partial<Size> | undefined, frame: Size): Size {
  const { width, height } = medium ?? {}
  const whole = wholePictureOf(clip, width && height ? { width, height } : frame)
  return whole ? fitInto(whole, frame, 'contain') : frame
}
