/*
 * Measures a clip's drawn element, takes off what is cropped, narrows it to the clip's free part
 * of the frame if it has one, and returns the upright rectangle around the four corners. A turned
 * clip therefore gets a rectangle larger than itself.
 */
import { freePartOf } from '@/common/frame'
import type { Size } from '@/common/geometry'
import type { MediaItem, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { shownElements } from '../panel/clipPicture'
import { boundsOf, croppedBox, drawnBoxOf } from './boxes'
import { boxInPart } from './partOfFrame'
import type { Rect } from './snapping'

/** Where a clip is seen now, in canvas pixels; null while it isn't. */
export function clipBounds(clip: TimelineClip, mediaItem: MediaItem | undefined, canvas: Size): Rect | null {
  const elements = shownElements()
  // The clip's id serves as the key under which its layer is looked up.
  const box = elements && drawnBoxOf({ ...clip, layerKey: clip.id, mediaItem } as ActiveClip, elements)
  if (!box) return null
  const whole = croppedBox(box, clip)
  return boundsOf(freePartOf(clip.props) ? boxInPart(whole, clip.props, canvas) : whole)
}
