import { extentOf, shapingEntries } from '@/common/basics'
import type { Keyframe } from '@/common/project'

type NumberKeyframe = Keyframe<number>
type Frames = readonly NumberKeyframe[]
type Place = Pick<NumberKeyframe, 'time' | 'value'>

/** Keeps what shapes the curve: keyframes that lie farther than epsilon beside the line between their kept neighbours. */
export const simplifyKeyframeIndices = (keyframes: readonly Place[], epsilon: number): number[] =>
  shapingEntries(keyframes, epsilon, (a, b) => ({ time, value }) => {
    const line = a.value + ((b.value - a.value) * (time - a.time)) / (b.time - a.time || 1)
    return Math.abs(value - line)
  })

function movingAverageValues(keyframes: Frames, window: number): NumberKeyframe[] {
  const reach = Math.floor(window / 2)
  return keyframes.map((keyframe, index) => {
    const near = keyframes.slice(Math.max(0, index - reach), index + reach + 1)
    return { ...keyframe, value: near.reduce((sum, { value }) => sum + value, 0) / near.length }
  })
}

/** Fewer keyframes with calmer values. The tolerance is a percentage; times, the first and the last value stay. */
export function simplifyAndSmoothKeyframes(keyframes: Frames, tolerance = 50, passes = 1): NumberKeyframe[] {
  if (keyframes.length <= 2) return [...keyframes]
  const [least, largest] = extentOf(keyframes.map(({ value }) => value))
  const span = Math.max(0.001, keyframes.at(-1)!.time - keyframes[0]!.time)
  const epsilon = (tolerance / 100) * Math.hypot(Math.max(1, largest - least), span) * 0.1
  const kept = simplifyKeyframeIndices(keyframes, epsilon)
  const window = Math.max(3, Math.floor(0.2 * kept.length))
  // Also by those that go: the few that stay lie far from each other.
  let calm = [...keyframes]
  for (let pass = 0; pass < passes; pass++)
    calm = movingAverageValues(calm, window).with(0, keyframes[0]!).with(-1, keyframes.at(-1)!)
  return kept.map((index) => calm[index]!)
}

/** Times at which a path, along one or two properties, is run through at a constant speed. */
export function constantVelocityTimes(first: Frames, second: Frames = []): number[] {
  const times = first.map(({ time }) => time)
  const step = (list: Frames, i: number) => (list[i]?.value ?? 0) - (list[i - 1]?.value ?? 0)
  let total = 0
  const lengths = times.map((_, i) => (total += i && Math.hypot(step(first, i), step(second, i))))
  const [from, to] = [times[0]!, times.at(-1)!]
  return total > 0 ? lengths.map((length) => from + (length / total) * (to - from)) : times
}
