/*
 * Picks the moments at which a blurred frame is sampled and puts layers found only in the samples
 * among its own. Settings get defaults where a number is missing. Angle and phase spread the ticks
 * around the frame's own, and the merge reads frames built at such moments.
 */
import { TICKS_PER_SECOND } from '@/common/time'
import { finiteOr } from '../model/checks'
import type { FrameRate, MotionBlurSettings } from '../model/types'
import type { CompFrame, FrameLayer } from './types'

export const normalizeMotionBlur = (
  settings: Partial<MotionBlurSettings> | null | undefined,
): MotionBlurSettings => ({
  enabled: settings?.enabled === true,
  shutterAngle: finiteOr(settings?.shutterAngle, 180),
  shutterPhase: finiteOr(settings?.shutterPhase, -90),
  samples: finiteOr(settings?.samples, 16),
})

/** The moments while the shutter is open. */
export function motionBlurSampleTicks(
  tick: number,
  { num, den }: FrameRate,
  shutterAngle: number,
  shutterPhase: number,
  samples: number,
): number[] {
  const count = Math.max(1, Math.round(samples))
  const frame = (TICKS_PER_SECOND * den) / num
  // Each moment is the middle of its slice: two samples of 180 degrees from -90 on lie at -45 and
  // 45.
  return Array.from(
    { length: count },
    (_, p) => tick + Math.round((frame * (shutterPhase + (shutterAngle * (2 * p + 1)) / (2 * count))) / 360),
  )
}

/** Adds the layers that only pass by while the shutter is open, each where it lies among the others. */
export function mergeMotionOnlyLayers(
  layers: readonly FrameLayer[],
  samples: readonly CompFrame[],
): FrameLayer[] {
  const merged = [...layers]
  const places = new Set(layers.map(({ id }) => id))
  for (const sample of samples) {
    let place = 0
    for (const layer of sample.layers) {
      // The place is just above the last known layer: A B with a sample A X B becomes A X B.
      if (places.has(layer.id)) place = merged.findIndex(({ id }) => id === layer.id) + 1
      else if (layer.motionBlur) {
        merged.splice(place, 0, { ...layer, motionOnly: true })
        places.add(layer.id)
        place += 1
      }
    }
  }
  return merged
}
