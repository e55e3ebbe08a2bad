import { type ResponsivePlacement, responsiveShift } from '@/common/frame'
import type { Point } from '@/common/project'
import { type ActiveClip, END_TOLERANCE, timelineEnd } from '@/common/timeline'
import type { LayoutScene } from './scene'

/** When the shown picture is from: the film's last one stays at its end. */
export const shownTime = ({ time, tracks }: Pick<LayoutScene, 'time' | 'tracks'>) =>
  Math.min(time, timelineEnd(tracks) - END_TOLERANCE)

const NOWHERE: Point = { x: 0, y: 0 }

/** The place of the frame that holds a clip, in pixels from the frame's middle. */
export function heldAt({ props }: Pick<ActiveClip, 'props'>, scene: LayoutScene): Point {
  const placement = props?.responsive as ResponsivePlacement | undefined
  return placement ? responsiveShift(placement, scene.tracks, shownTime(scene), scene) : NOWHERE
}

type Held = Pick<ActiveClip, 'type' | 'props'>

/** The same for a text, which is laid out around that place and moves from there, also where others lead it. */
export const heldTextAt = (clip: Held, scene: LayoutScene): Point =>
  clip.type === 'text' ? heldAt(clip, scene) : NOWHERE

/** The same as far as it is one of the moves of the clip's layer. */
export const heldLayerAt = (clip: Held, scene: LayoutScene): Point =>
  clip.type === 'text' ? NOWHERE : heldAt(clip, scene)
