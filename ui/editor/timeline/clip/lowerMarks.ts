import type { TimelineClip } from '@/common/project'

/** Whether keyframes or markers lie along the clip's lower edge, where other signs would cover them. */
export const hasLowerMarks = ({ keyframes, markers }: TimelineClip) =>
  Boolean(markers?.length) || Object.values(keyframes ?? {}).some((list) => list?.length > 0)
