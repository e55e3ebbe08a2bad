/*
 * Fits a wished length to what an engine can make, either a fixed set of seconds or a range whose
 * steps are counted from min. Wishes that are not finite count as 0.
 */
import { clamp, millionths } from '@/common/basics'

/** Which lengths of clips an engine can make, in seconds. */
export type ClipDurations =
  { kind: 'set'; values: readonly number[] } | { kind?: 'range'; min: number; max: number; step: number }

interface Timed {
  durations: ClipDurations
}

/**
 * Slack for steps such as 0.1, whose floating-point error could otherwise lose the last length or
 * add a step.
 */
const TINY = 1e-9

const finite = (seconds: number) => (Number.isFinite(seconds) ? seconds : 0)
/**
 * Sorts a copy, since the values belong to the engine.
 */
const inOrder = (values: readonly number[]) => [...values].sort((a, b) => a - b)

export function durationRange({ durations }: Timed): { min: number; max: number } {
  if (durations.kind === 'set')
    return { min: Math.min(...durations.values), max: Math.max(...durations.values) }
  return { min: durations.min, max: durations.max }
}

export function allowedDurations({ durations }: Timed): number[] {
  if (durations.kind === 'set') return inOrder(durations.values)
  const { min, max, step } = durations
  const lengths: number[] = []
  for (let seconds = min; seconds <= max + TINY; seconds += step) lengths.push(millionths(seconds))
  return lengths
}

/** The nearest length that an engine can make; between two, the shorter. */
export function nearestDuration({ durations }: Timed, wished: number): number {
  const wish = finite(wished)
  if (durations.kind === 'set')
    return inOrder(durations.values).reduce((best, value) =>
      Math.abs(value - wish) < Math.abs(best - wish) ? value : best,
    )
  const { min, max, step } = durations
  // Subtracting 0.5 before ceil rounds halves down: for 3.14 with min 1 and step 0.1, 21.4 - 0.5
  // gives 21 steps, so 3.1.
  return clamp(millionths(min + Math.ceil((wish - min) / step - 0.5) * step), min, max)
}

/** The shortest length that an engine can make and that is long enough. */
export function snapDurationUp({ durations }: Timed, wished: number): number {
  const wish = finite(wished)
  if (durations.kind === 'set') {
    const values = inOrder(durations.values)
    // A wish beyond the longest length gets the longest: of 4 to 20 s, 30 becomes 20.
    return values.find((value) => value + TINY >= wish) ?? values.at(-1) ?? 0
  }
  const { min, max, step } = durations
  return clamp(min + Math.max(0, Math.ceil((wish - min) / step - TINY)) * step, min, max)
}
