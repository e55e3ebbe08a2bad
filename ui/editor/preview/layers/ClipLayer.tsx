import { isInSpace } from '@/common/layout'
import { clipIs, type EffectInstance } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import { hasCustomCode } from '@/ui/render/expressions'
import { transitionStyle } from '@/ui/render/transitions'
import { usePreviewScope } from '../panel/previewScope'
import { isLitAlone } from '../space/rooms'
import { SpaceStage } from '../space/SpaceStage'
import { ClipMask } from './ClipMask'
import { EffectedLayer } from './EffectedLayer'
import { elementEffects } from './elementEffects'
import { FallbackCard } from './fallback'
import { wholePictureSize } from './pictureSize'
import type { Scene } from './scene'
import { clipLayerStyle, expressionOffsetsOf } from './style'
import { useCustomCode } from './useCustomCode'

const FALLBACK = { Layer: FallbackCard, hasOwnEffects: true }
const NONE: readonly EffectInstance[] = []

/** Draws one clip, without the frame-sized wrapper that orders and blends it. */
export function ClipLayer({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const { addressOf, elements, layerKinds, undrawnEffects } = usePreviewScope()
  const address = addressOf(clip)
  useCustomCode(clip.id, hasCustomCode(clip.props?.expressions))
  const kind = layerKinds.find(({ applies }) => applies(clip, address)) ?? FALLBACK
  const { Layer } = kind
  const isPicked = useEditorSelector(
    (state) => !kind.hasOwnEffects && state.hslQualifierPicking === true && state.selectedClipId === clip.id,
  )
  const effects = kind.hasOwnEffects ? NONE : elementEffects(clip, scene, undrawnEffects, isPicked)
  const offsets = expressionOffsetsOf(clip, scene)
  const look = clipLayerStyle(clip, scene, offsets, wholePictureSize(clip, elements))
  const isLit = !isPicked && isLitAlone(clip, scene)
  const hasEffects = effects.length > 0
  // A lit clip has its own opacity and colours in its room, over which its effects come.
  const isPlain = isPicked || (isLit && hasEffects)
  const style = {
    ...look,
    ...(isPlain && { filter: undefined, opacity: 1 }),
    ...(isLit && !hasEffects && { opacity: 0 }),
  }
  const isOnLayer =
    isInSpace(clip) &&
    clipIs(clip, 'inSpace') &&
    clip.type !== '3dModel' &&
    !isLit &&
    !hasEffects &&
    !style.mask
  const room = isLit && (
    <div className="absolute inset-0 isolate" style={{ clipPath: transitionStyle(clip).clipPath }}>
      <SpaceStage clips={[clip]} scene={scene} />
    </div>
  )
  return (
    <ClipMask clip={clip} scene={scene} transform={style.transform} isOnLayer={isOnLayer}>
      {(cut) => (
        <>
          {hasEffects ? (
            <EffectedLayer clip={clip} scene={scene} style={style} effects={effects}>
              {(place) => (
                <>
                  <Layer
                    clip={clip}
                    // The tools find a lit clip by it.
                    style={isLit ? { ...place, opacity: 0 } : place}
                    scene={scene}
                    offsets={offsets}
                    address={address}
                  />
                  {room}
                </>
              )}
            </EffectedLayer>
          ) : (
            <Layer
              clip={clip}
              style={{ ...style, ...cut }}
              scene={scene}
              offsets={offsets}
              address={address}
            />
          )}
          {!hasEffects && room}
        </>
      )}
    </ClipMask>
  )
}
