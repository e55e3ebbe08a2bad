import type { Size } from '@/common/geometry'
import type { TimelineTrack } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

/** The moment and the frame that a clip is seen in. */
export interface LayoutScene extends Size {
  /** Timeline seconds. */
  time: number
  fps: number
  /** The visible clips of the same timeline or nested composition; leaders are looked up here. */
  clips: readonly ActiveClip[]
  tracks: readonly TimelineTrack[]
}
