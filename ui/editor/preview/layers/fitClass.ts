import { fitOf } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'

/** Whether a picture fills the frame or is shown whole. */
export const fitClass = (clip: Pick<ActiveClip, 'props'>) =>
  `h-full w-full ${fitOf(clip) === 'cover' ? 'object-cover [object-position:var(--shown-part)]' : 'object-contain'}`
