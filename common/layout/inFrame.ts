import { FRAME_PLACES, type TimelineClip } from '@/common/project'

const PLACE = [...FRAME_PLACES.map(({ name }) => name), 'scale']

/** Captions, and what is tied to a place of the frame, follow it by themselves. */
export const isInFrame = ({ captionData, props = {} }: TimelineClip) => !captionData && !props.responsive

/** Whether it may be moved and made smaller; what does so by keyframes was meant that way. */
export const isFree = (clip: TimelineClip) =>
  isInFrame(clip) && !PLACE.some((key) => clip.keyframes?.[key]?.length)
