import type { ReactNode } from 'react'
import { clipIs, type EffectInstance } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { hasCustomCode } from '@/ui/render/expressions'
import { transitionStyle } from '@/ui/render/transitions'
import { usePreviewScope } from '../panel/previewScope'
import { barePreviews } from '../ram/photograph'
import { isLitAlone } from '../space/rooms'
import { SpaceStage } from '../space/SpaceStage'
import { partedEffects } from './aroundEffects'
import { ClipMask } from './ClipMask'
import { drawnEffects, isView } from './clipEffects'
import { EffectedLayer } from './EffectedLayer'
import { elementEffects } from './elementEffects'
import { FallbackCard } from './fallback'
import { Kept } from './Kept'
import { wholePictureSize } from './pictureSize'
import type { Scene } from './scene'
import { type ClipLayerStyle, clipLayerStyle, expressionOffsetsOf } from './style'
import { useCustomCode } from './useCustomCode'

const FALLBACK = { Layer: FallbackCard, hasOwnEffects: true }

const withoutShadow = ({ effectInstances, ...clip }: ActiveClip): ActiveClip => ({
  ...clip,
  effectInstances: effectInstances?.filter(({ effectId }) => effectId !== 'dropShadow'),
})

/** Draws one clip, without the frame-sized wrapper that orders and blends it. */
export function ClipLayer({ clip: whole, scene }: { clip: ActiveClip; scene: Scene }) {
  const clip = scene.drawsApart ? withoutShadow(whole) : whole
  const { addressOf, elements, layerKinds, undrawnEffects } = usePreviewScope()
  const address = addressOf(clip)
  useCustomCode(clip.id, hasCustomCode(clip.props?.expressions))
  const kind = layerKinds.find(({ applies }) => applies(clip, address)) ?? FALLBACK
  const isPicked = useEditorSelector(
    (state) => !kind.hasOwnEffects && state.hslQualifierPicking === true && state.selectedClipId === clip.id,
  )
  const tool = useEditorSelector((state) => state.selectedClipId === clip.id && state.toolMode)
  const isBare = useStoreSelector(barePreviews, Boolean)
  // What the brush left out before may be what is missing.
  const masked = tool === 'roto' && !isBare ? { ...clip, bezierMasks: [] } : clip
  const effects = kind.hasOwnEffects ? [] : elementEffects(clip, scene, undrawnEffects, isPicked)
  const offsets = expressionOffsetsOf(clip, scene)
  const look = clipLayerStyle(clip, scene, offsets, wholePictureSize(clip, elements))
  const isLit = !isPicked && isLitAlone(clip, scene)
  const { own, around } = partedEffects(clip, scene, drawnEffects(clip, scene.effectsPreview))
  const hasEffects = effects.length > 0
  // A lit clip has its own opacity and colours in its room, over which its effects come.
  const isPlain = isPicked || (isLit && hasEffects) || (!scene.exportMode && own.some(isView))
  const style = {
    ...look,
    ...(isPlain && { filter: undefined, opacity: 1 }),
    ...(isLit && !hasEffects && { opacity: 0 }),
    ...(around.length > 0 && !isLit && { opacity: 1 }),
  }
  const takesMask =
    clipIs(clip, 'inSpace') &&
    clip.type !== '3dModel' &&
    !isLit &&
    !hasEffects &&
    !around.length &&
    !style.mask
  const drawn = (style: ClipLayerStyle) => (
    <>
      <kind.Layer {...{ clip, style, scene, offsets, address }} />
      {isLit && (
        <div className="absolute inset-0 isolate" style={{ clipPath: transitionStyle(clip).clipPath }}>
          <SpaceStage clips={[clip]} scene={scene} />
        </div>
      )}
    </>
  )
  const under = (effects: readonly EffectInstance[], style: ClipLayerStyle) => (content: ReactNode) =>
    effects.length > 0 ? (
      <EffectedLayer {...{ clip, scene, style, effects }}>{content}</EffectedLayer>
    ) : (
      content
    )
  // The films in a composition would load anew with its first effect.
  const isKept = clip.type === 'precomp' && !scene.exportMode
  const layer = (
    <ClipMask clip={masked} scene={scene} transform={style.transform} takesMask={takesMask}>
      {(cut) => {
        // The tools find a lit clip by it.
        const place = hasEffects
          ? { ...style, filter: undefined, opacity: isLit ? 0 : 1 }
          : { ...style, ...cut }
        const effected = under(effects, style)
        return isKept ? <Kept wrap={effected}>{drawn(place)}</Kept> : effected(drawn(place))
      }}
    </ClipMask>
  )
  const surrounded = under(around, { ...look, filter: undefined, opacity: isLit ? 1 : look.opacity })
  return clip.type === 'video' ? <Kept wrap={surrounded}>{layer}</Kept> : surrounded(layer)
}
