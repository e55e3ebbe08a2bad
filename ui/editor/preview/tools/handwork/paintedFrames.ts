import { pictureTimeOf } from '@/common/layout'
import type { PaintStroke } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

/** Behind the end of any film: the clip may yet be made longer. */
const LAST_FRAME = 1e9

/** On which pictures a new stroke is seen. They are counted in the medium, whichever way the clip runs. */
export function paintedFrames(
  clip: ActiveClip,
  fps: number,
  durationType: PaintStroke['durationType'],
): Pick<PaintStroke, 'frame' | 'durationType' | 'frameRange'> {
  const frame = Math.round(pictureTimeOf(clip) * fps)
  if (durationType !== 'range') return { frame, durationType }
  const runsBack = clip.isReversed && clip.reversedMediaPath
  return { frame, durationType, frameRange: runsBack ? [0, frame] : [frame, LAST_FRAME] }
}
