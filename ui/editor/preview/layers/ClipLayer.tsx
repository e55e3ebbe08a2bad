import type { ActiveClip } from '@/common/timeline'
import { hasCustomCode } from '@/ui/render/expressions'
import { usePreviewScope } from '../panel/previewScope'
import { ClipMask } from './ClipMask'
import { FallbackCard } from './fallback'
import { LAYER_KINDS } from './kinds'
import { wholePictureSize } from './pictureSize'
import type { Scene } from './scene'
import { clipLayerStyle, expressionOffsetsOf } from './style'
import { useCustomCode } from './useCustomCode'

/** Draws one clip, without the frame-sized wrapper that orders and blends it. */
export function ClipLayer({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const { addressOf, elements } = usePreviewScope()
  const address = addressOf(clip)
  useCustomCode(clip.id, hasCustomCode(clip.props?.expressions))
  const { Layer } = LAYER_KINDS.find((kind) => kind.applies(clip, address)) ?? { Layer: FallbackCard }
  const offsets = expressionOffsetsOf(clip, scene)
  const style = clipLayerStyle(clip, scene, offsets, wholePictureSize(clip, elements))
  return (
    <ClipMask clip={clip} scene={scene} transform={style.transform}>
      <Layer clip={clip} style={style} scene={scene} offsets={offsets} address={address} />
    </ClipMask>
  )
}
