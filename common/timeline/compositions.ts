import type { Composition, TimelineClip } from '@/common/project'

/** The composition that a clip shows, when it is a nested one. */
export const compositionOf = (clip: TimelineClip, compositions: readonly Composition[] | undefined) =>
  clip.type === 'precomp'
    ? compositions?.find(({ id }) => id === (clip.compositionId ?? clip.props?.compositionId))
    : undefined
