import type { Size } from '@/common/geometry'
import { wholePictureOf } from '@/common/layout'
import { showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { PreviewElements } from '../panel/previewScope'
import { sizeOfPicture } from './effectFrame'

function sizeOfMedium({ layerKey, mediaItem }: ActiveClip, { pictures }: PreviewElements): Size | null {
  const element = pictures.get(layerKey)
  // A canvas has a size of its own until the first picture is drawn on it.
  const [width, height] = element && !(element instanceof HTMLCanvasElement) ? sizeOfPicture(element) : []
  if (width && height) return { width, height }
  return mediaItem?.width && mediaItem.height ? { width: mediaItem.width, height: mediaItem.height } : null
}

/** Size or shape of a picture that is shown whole in the frame; nothing for clips that fill their box. */
export const wholePictureSize = (clip: ActiveClip, elements: PreviewElements): Size | null =>
  showsMedium(clip) ? wholePictureOf(clip, sizeOfMedium(clip, elements)) : null
