import { isInSpace, pictureInClip } from '@/common/layout'
import { multiplyMat4 } from '@/common/space'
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
  const inside = pictureInClip({ ...clip, mediaItem: { ...clip.mediaItem!, width, height } }, scene)
  if (!place || !inside) return null
  const picture = multiplyMat4(place, inside.matrix)
  const range = Math.max(scene.width, scene.height)
  const code = 255 / range
  const [across, down] = [(picture[2]! / width) * code, (picture[6]! / height) * code]
  const first = (range / 2 - picture[14]!) * code
  const data = new Uint8ClampedArray(width * height * 4)
  for (let y = 0, i = 0; y < height; y++) {
    const row = first - (y + 0.5) * down
    for (let x = 0; x < width; x++, i += 4) data[i] = row - (x + 0.5) * across
  }
  return { width, height, data }
}
