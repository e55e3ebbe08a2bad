import { mapValues, pick } from '../basics'
import type { TimelineClip } from '../project/clip'

const GROWING = ['fontSize', 'outlineWidth', 'shadowBlur', 'shadowX', 'shadowY']

/** Texts are as large in the frame of a project as in the one that they were made for. */
export const scaledText = (clip: TimelineClip, factor: number): TimelineClip => ({
  ...clip,
  props: {
    ...clip.props,
    ...mapValues(pick(clip.props ?? {}, GROWING), (value) =>
      typeof value === 'number' ? Math.round(value * factor) : value,
    ),
  },
})
