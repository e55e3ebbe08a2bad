import type { TimelineClip } from '../project/clip'

const GROWING = ['fontSize', 'outlineWidth', 'shadowBlur', 'shadowX', 'shadowY']

/** Texts are as large in the frame of a project as in the one that they were made for. */
export const scaledText = (clip: TimelineClip, factor: number): TimelineClip => ({
  ...clip,
  props: {
    ...clip.props,
    ...Object.fromEntries(
      GROWING.flatMap((name) => {
        const value = clip.props?.[name]
        return typeof value === 'number' ? [[name, Math.round(value * factor)]] : []
      }),
    ),
  },
})
