import type { MediaItem, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { shownElements } from '../panel/clipPicture'
import { boundsOf, croppedBox, drawnBoxOf } from './boxes'
import type { Rect } from './snapping'

/** Where a clip is seen now, in canvas pixels; null while it isn't. */
export function clipBounds(clip: TimelineClip, mediaItem: MediaItem | undefined): Rect | null {
  const elements = shownElements()
  const box = elements && drawnBoxOf({ ...clip, layerKey: clip.id, mediaItem } as ActiveClip, elements)
  return box && boundsOf(croppedBox(box, clip))
}
