import { clock, formatSamples } from '@/common/time'

/** Steps in seconds for zooms below each number of pixels per second. */
const STEPS: [below: number, major: number, minor: number][] = [
  [0.05, 3600, 900],
  [0.2, 1800, 300],
  [1, 300, 60],
  [2, 120, 30],
  [5, 60, 10],
  [10, 30, 5],
  [20, 10, 2],
  [40, 5, 1],
  [80, 2, 0.5],
  [Number.POSITIVE_INFINITY, 1, 0.25],
]

export function tickSteps(pxPerSec: number): { major: number; minor: number } {
  const [, major, minor] = STEPS.find(([below]) => pxPerSec < below)!
  return { major, minor }
}

/** Minutes are not wrapped into hours: 75 minutes read 75:00. */
export function tickLabel(seconds: number, mode: string): string {
  if (mode === 'samples') return formatSamples(seconds)
  return clock(Math.floor(seconds))
}

/** Multiples of a step between two times. */
export function ticksBetween(from: number, to: number, step: number): number[] {
  const first = Math.max(0, Math.ceil(from / step))
  const count = Math.max(0, Math.floor(to / step) - first + 1)
  return Array.from({ length: count }, (_, i) => (first + i) * step)
}
