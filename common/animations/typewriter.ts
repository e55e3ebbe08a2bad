import type { ClipAnimation, TimelineClip } from '@/common/project'

const TYPEWRITER_IN_PRESET = 'typewriter-in'

type AnimatedClip = Pick<TimelineClip, 'type' | 'animation'>

export const isTypewriterIn = (clip: AnimatedClip) =>
  clip.type === 'text' && clip.animation?.in?.presetId === TYPEWRITER_IN_PRESET

/** The clip's animation without what the text draws by itself. */
export const stripTypewriterIn = (clip: AnimatedClip): ClipAnimation | undefined =>
  isTypewriterIn(clip) ? { ...clip.animation, in: null } : clip.animation
