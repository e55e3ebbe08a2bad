import type { Size } from '@/common/geometry'
import { fitOf } from '@/common/layout'
import { showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { PreviewElements } from '../panel/previewScope'
import { sizeOfPicture } from './effectFrame'

/** Size of a picture that is shown whole in the frame; nothing for clips that fill their box. */
export function wholePictureSize(clip: ActiveClip, { pictures }: PreviewElements): Size | null {
  const isPicture = showsMedium(clip)
  if (!isPicture || fitOf(clip) === 'cover') return null
  const element = pictures.get(clip.layerKey)
  // A canvas has a size of its own until the first picture is drawn on it.
  const [width, height] = element && !(element instanceof HTMLCanvasElement) ? sizeOfPicture(element) : []
  if (width && height) return { width, height }
  const { mediaItem } = clip
  return mediaItem?.width && mediaItem.height ? { width: mediaItem.width, height: mediaItem.height } : null
}
