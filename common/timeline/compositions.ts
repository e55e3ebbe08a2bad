import type { Composition, TimelineClip } from '@/common/project'
import { timelineEnd } from './clipOrder'

/** The composition that a clip shows, when it is a nested one. */
export const compositionOf = (clip: TimelineClip, compositions: readonly Composition[] | undefined) =>
  clip.type === 'precomp'
    ? compositions?.find(({ id }) => id === (clip.compositionId ?? clip.props?.compositionId))
    : undefined

/** How long a composition can be played: it grows with its clips. */
export const compositionLength = ({ duration, tracks }: Composition) =>
  Math.max(duration || 0, timelineEnd(tracks))
