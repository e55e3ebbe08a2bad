import { mapValues } from '@/common/basics'
import { keyframeNear } from '@/common/editing/effects'
import { isInClip, type KeyframeMap, type TimelineClip } from '@/common/project'

const BESIDE_SECONDS = 0.01

/** Those that can be gone to; others a cut has left outside, where they still shape the animation. */
export const keyframesInClip = (clip: Pick<TimelineClip, 'duration' | 'keyframes'>): KeyframeMap =>
  mapValues(clip.keyframes ?? {}, (list) => list.filter((keyframe) => isInClip(clip, keyframe)))

/** Whether a keyframe stands on the picture at the playhead; on the next one there can be another. */
export const isKeyedAt = (
  keyframes: KeyframeMap | undefined,
  property: string | undefined,
  time = 0,
  fps?: number,
) => Boolean(property && keyframeNear(keyframes?.[property], time, fps || undefined))

/** The nearest keyframes before and behind a time. */
export function neighbourKeyframes(
  keyframes: KeyframeMap | undefined,
  property: string | undefined,
  time = 0,
) {
  const times = ((property && keyframes?.[property]) || []).map(({ time }) => time)
  return {
    previous: times.findLast((other) => other < time - BESIDE_SECONDS) ?? null,
    next: times.find((other) => other > time + BESIDE_SECONDS) ?? null,
  }
}
