import { fitInto } from '@/common/geometry'
import { fitOf, isInSpace } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'
import type { Pixels } from '@/ui/render/effects'
import { wholePictureSize } from '../layers/pictureSize'
import type { Scene } from '../layers/scene'
import { clipLayerStyle, expressionOffsetsOf } from '../layers/style'
import type { PreviewElements } from '../panel/previewScope'
import { transformMatrix } from './placement'

/**
 * How far each pixel of a clip is away, in the red channel: from black to white over the length of the frame's longer
 * side, with the plane of the film in the middle. Nothing for flat clips.
 */
export function depthMapOf(
  clip: ActiveClip,
  scene: Scene,
  elements: PreviewElements,
  { width, height }: { width: number; height: number },
): Pixels | null {
  if (!isInSpace(clip)) return null
  const offsets = expressionOffsetsOf(clip, scene)
  const { transform } = clipLayerStyle(clip, scene, offsets, wholePictureSize(clip, elements))
  const place = transformMatrix(transform, scene)
  if (!place) return null
  const shown = fitInto({ width, height }, scene, fitOf(clip))
  const range = Math.max(scene.width, scene.height)
  const code = 255 / range
  const across = place[2]! * (shown.width / width) * code
  const down = place[6]! * (shown.height / height) * code
  const middle = (range / 2 - place[14]!) * code
  const data = new Uint8ClampedArray(width * height * 4)
  for (let y = 0, i = 0; y < height; y++) {
    const row = middle - (y + 0.5 - height / 2) * down
    for (let x = 0; x < width; x++, i += 4) data[i] = row - (x + 0.5 - width / 2) * across
  }
  return { width, height, data }
}
