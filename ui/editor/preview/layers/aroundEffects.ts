import { mapValues } from '@/common/basics'
import { movedMiddle } from '@/common/editing/effects'
import { getEffectDefinition } from '@/common/effects'
import { fitInto } from '@/common/geometry'
import { fitOf, flatPlaceOf, layOut } from '@/common/layout'
import { type EffectInstance, type Point, showsMedium } from '@/common/project'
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

type Effects = readonly EffectInstance[]

const has =
  (...ids: string[]) =>
  (effects: Effects) =>
    effects.some(({ enabled, effectId }) => enabled && ids.includes(effectId))

/** Whether something is drawn over all of a picture, and ends with it. */
export const hasPattern = has('fractalNoise', 'checkerboard', 'gridPattern', 'cellPattern', 'gradientRamp')

/** Whether an effect goes all over a picture, from one side to the other. */
export const hasWipe = has('linearWipe', 'irisWipe', 'gradientWipe', 'cardWipe')

/** Whether one goes by the middle of a frame, which is that of a title, wherever this stands. */
export const hasBend = has('ccCylinder', 'ccSphere', 'optics-compensation', 'power-pin')

/** Keyframes that stay the same stay the same list: what was worked out of them is known by it in the next frame. */
const withValues = (effect: EffectInstance, change: (value: unknown, name: string) => unknown) => ({
  ...effect,
  params: mapValues(effect.params, change),
  keyframes: mapValues(effect.keyframes ?? {}, (keys, name) =>
    keys.every(({ value }) => change(value, name) === value)
      ? keys
      : keys.map((key) => ({ ...key, value: change(key.value, name) })),
  ),
})

/** Effects that have their middle on a title, shape or composition, which is seen so far from that of the frame. */
export function withSeenMiddle(effects: Effects, by: Point): Effects {
  const seen = (value: unknown, name: string) =>
    movedMiddle(name, value, ({ x, y }) => ({ x: x + by.x, y: y + by.y })) ?? value
  return effects.map((effect) => (effect.params?.isMiddleOnClip ? withValues(effect, seen) : effect))
}

/** A picture's outline becomes larger and smaller with it, as people have set it. */
function asLargeAsClip(effect: EffectInstance, clip: ActiveClip, scene: Scene): EffectInstance {
  if (effect.effectId !== 'stroke') return effect
  const by = Math.abs(flatPlaceOf(layOut(clip, scene).steps)?.scaleX ?? 1)
  const whole = { ...effect, params: { width: 8, ...effect.params } }
  return withValues(whole, (value, name) => (name === 'width' ? Number(value) * by : value))
}

/**
 * Parts a clip's effects into those on its own picture and those around what is seen of it: no shadow falls within the
 * picture that throws it.
 */
export function partedEffects(clip: ActiveClip, scene: Scene, effects: Effects) {
  const isAround = ({ effectId, enabled }: EffectInstance) =>
    enabled && getEffectDefinition(effectId)?.isAround === true
  if (!effects.some(isAround) || !drawsElements() || isWhole(clip, scene)) return { own: effects, around: [] }
  return {
    own: effects.filter((effect) => !isAround(effect)),
    around: effects.filter(isAround).map((effect) => asLargeAsClip(effect, clip, scene)),
  }
}
