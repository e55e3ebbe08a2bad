import { type EffectBoxes, effectParamsForRaster, type FrameLayer } from '@/common/graphics'
import { renderClipEffects } from '@/ui/render/effects'
import { cleared, type DrawCanvas } from '../canvas'

/** Graphic layers give their effects values, not time: they are the same in every frame of a still layer. */
const STILL = { time: 0, currentTime: 0, clipSourceTime: 0, clipDuration: 0, fps: 30 }

/** Draws a layer's effects over its picture; `scale` is the pixels of the picture for one of the layer. */
export function applyLayerEffects(
  canvas: DrawCanvas,
  effects: FrameLayer['effects'],
  scale: number,
  boxes: EffectBoxes,
): void {
  if (effects.length === 0) return
  const instances = effects.map((effect, order) => ({
    instanceId: effect.instanceId,
    effectId: effect.effectId,
    enabled: true,
    params: effectParamsForRaster(effect, boxes),
    order,
  }))
  const { picture } = renderClipEffects(canvas, instances as never, { ...STILL, scale })
  if (picture !== canvas) cleared(canvas).drawImage(picture, 0, 0)
}
