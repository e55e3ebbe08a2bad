import { getEffectDefinition } from '@/common/effects'
import { fitInto } from '@/common/geometry'
import { fitOf, flatPlaceOf, layOut } from '@/common/layout'
import { type EffectInstance, showsMedium } from '@/common/project'
import { type ActiveClip, isUntouched, withoutColours } from '@/common/timeline'
import { drawsElements } from '@/ui/render/effects'
import type { Scene } from './scene'

/** Whether a clip's picture has the frame's own edges. All others than films and photos are drawn on the frame anyway. */
function isWhole(clip: ActiveClip, scene: Scene): boolean {
  if (!showsMedium(clip)) return true
  if (!isUntouched(withoutColours(clip))) return false
  const { width, height } = clip.mediaItem ?? {}
  if (!width || !height) return true
  const picture = fitInto({ width, height }, scene, fitOf(clip))
  return picture.width > scene.width - 1 && picture.height > scene.height - 1
}

/** Whether a part of a clip's picture lies beside the frame, whose edges are none of its own then. */
export function isCutOff(clip: ActiveClip, scene: Scene): boolean {
  const { width, height } = clip.mediaItem ?? {}
  const place = flatPlaceOf(layOut(clip, scene).steps)
  if (!showsMedium(clip) || !width || !height || !place) return false
  const picture = fitInto({ width, height }, scene, fitOf(clip))
  // Of one that fills the frame, no more than that is shown.
  const wide = Math.min(picture.width, scene.width) * Math.abs(place.scaleX)
  const high = Math.min(picture.height, scene.height) * Math.abs(place.scaleY)
  const angle = (place.rotation * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  return (
    2 * Math.abs(place.x) + wide * cos + high * sin > scene.width + 2 ||
    2 * Math.abs(place.y) + wide * sin + high * cos > scene.height + 2
  )
}

const PATTERNS = new Set(['fractalNoise', 'checkerboard', 'gridPattern', 'cellPattern', 'gradientRamp'])

/** Whether something is drawn over all of a picture, and ends with it. */
export const hasPattern = (effects: readonly EffectInstance[]) =>
  effects.some(({ enabled, effectId }) => enabled && PATTERNS.has(effectId))

const WIPES = new Set(['linearWipe', 'irisWipe', 'gradientWipe', 'cardWipe'])

/** Whether an effect goes all over a picture, from one side to the other. */
export const isWipe = ({ enabled, effectId }: EffectInstance) => enabled && WIPES.has(effectId)

const BENDS = new Set(['ccCylinder', 'ccSphere', 'optics-compensation', 'power-pin'])

/** Goes by the middle of a frame, which is that of a title, wherever this stands. */
export const isBend = ({ enabled, effectId }: EffectInstance) => enabled && BENDS.has(effectId)

/** A picture's outline becomes larger and smaller with it, as people have set it. */
function asLargeAsClip(effect: EffectInstance, clip: ActiveClip, scene: Scene): EffectInstance {
  if (effect.effectId !== 'stroke') return effect
  const by = Math.abs(flatPlaceOf(layOut(clip, scene).steps)?.scaleX ?? 1)
  const { width = [], ...keyframes } = effect.keyframes ?? {}
  return {
    ...effect,
    params: { ...effect.params, width: Number(effect.params?.width ?? 8) * by },
    keyframes: { ...keyframes, width: width.map((key) => ({ ...key, value: Number(key.value) * by })) },
  }
}

/**
 * Parts a clip's effects into those on its own picture and those around what is seen of it: no shadow falls within the
 * picture that throws it.
 */
export function partedEffects(clip: ActiveClip, scene: Scene, effects: readonly EffectInstance[]) {
  const isAround = ({ effectId, enabled }: EffectInstance) =>
    enabled && getEffectDefinition(effectId)?.isAround === true
  if (!effects.some(isAround) || !drawsElements() || isWhole(clip, scene)) return { own: effects, around: [] }
  return {
    own: effects.filter((effect) => !isAround(effect)),
    around: effects.filter(isAround).map((effect) => asLargeAsClip(effect, clip, scene)),
  }
}
