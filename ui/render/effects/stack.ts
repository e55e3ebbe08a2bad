import { type EffectDefinition, effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { frameIndexAt } from '@/common/timeline'
import { decodeSrgbInPlace, encodeSrgbInPlace } from './linearLight'
import { blendByMaskCoverage, rasterizeEffectMasks } from './masks'
import { watchMoment } from './moment'
import { ownScale } from './ownPicture'
import { copyPixels } from './pixels'
import { seededRandom, seedOf } from './random'
import { cpuEffectOf } from './registry'
import type { CpuEffect, CpuFrame, EffectFrame, Pixels } from './types'

/** What is known of the moment; the rest takes the values of a clip's first frame at full size. */
type EffectStackOptions = Partial<EffectFrame>

/** Effects that look back come first: the clip's earlier pictures have none of its effects. */
const rankOf = ({ effectId }: EffectInstance) => (getEffectDefinition(effectId)?.earlierFrames ? 0 : 1)

export const inDrawingOrder = (instances: readonly EffectInstance[]) =>
  instances
    .filter(({ enabled }) => enabled)
    .sort((a, b) => rankOf(a) - rankOf(b) || (a.order ?? 0) - (b.order ?? 0))

/** Never fails: an effect that does is logged, and the others are drawn. */
export function applyEffectStack(
  image: Pixels,
  instances: readonly EffectInstance[] | null | undefined,
  time = 0,
  options: EffectStackOptions = {},
): Pixels {
  if (!instances?.length) return image
  const frame: EffectFrame = {
    currentTime: time,
    clipSourceTime: time,
    clipDuration: 0,
    fps: 30,
    scale: 1,
    ...options,
    time,
  }
  return runOnCpu(image, inDrawingOrder(instances), frame).image
}

/** Runs instances in the given order; answers the result with the ids of those that nobody drew. */
export function runOnCpu(source: Pixels, instances: readonly EffectInstance[], frame: EffectFrame) {
  const isLinear = frame.linearLight === true
  let image = isLinear ? copyPixels(source) : source
  if (isLinear) decodeSrgbInPlace(image)
  const undrawn: string[] = []
  const moment = watchMoment(frame)
  for (const instance of instances) {
    const definition = getEffectDefinition(instance.effectId)
    if (definition?.isVirtual) continue
    const draw = definition && cpuEffectOf(definition)
    if (!draw) {
      undrawn.push(instance.effectId)
      continue
    }
    try {
      image = applyEffect(image, definition, draw, instance, frame, moment.frame)
    } catch (error) {
      console.error(`Error applying effect ${instance.effectId}:`, error)
      undrawn.push(instance.effectId)
    }
  }
  if (isLinear) encodeSrgbInPlace((image = copyPixels(image)))
  return { image, undrawn, moves: moment.wasRead() }
}

function applyEffect(
  image: Pixels,
  definition: EffectDefinition,
  draw: CpuEffect,
  instance: EffectInstance,
  frame: EffectFrame,
  watched: EffectFrame,
): Pixels {
  const params = effectParamsAt(definition, instance, frame.time, frame.scale)
  const coverage =
    instance.maskIds?.length && frame.bezierMasks
      ? rasterizeEffectMasks(frame.bezierMasks, instance.maskIds, image.width, image.height, frame)
      : null
  const random = seededRandom(seedOf(String(instance.instanceId)))
  const moment: CpuFrame = Object.create(watched, {
    random: { value: random },
    scale: { value: ownScale(frame) },
    ...(instance.headStart && { time: { get: () => watched.time + instance.headStart! } }),
    // Another effect of the clip may look back further than this one, over a cut.
    earlierFrame: {
      value: (ago: number) =>
        (ago <= frameIndexAt(moment.time, frame.fps) && watched.earlierFrame?.(ago)) || null,
    },
  })
  if (!coverage) return draw(image, params, moment)
  const before = copyPixels(image)
  return blendByMaskCoverage(before, draw(image, params, moment), coverage)
}
