import { clamp, sum } from '@/common/basics'

export const TINY = 0.000001

interface Limited {
  seconds: number
  min: number
  max: number
}

/** Brings lengths to a total, by equal steps of those that can still grow or shrink. */
export function balanced(items: readonly Limited[], total: number, rounds: number): number[] {
  const lengths = items.map((item) => ({ ...item, seconds: clamp(item.seconds, item.min, item.max) }))
  for (let round = 0; round < rounds; round++) {
    const missing = total - sum(lengths.map(({ seconds }) => seconds))
    if (Math.abs(missing) <= TINY) break
    const movable = lengths.filter(({ seconds, min, max }) =>
      missing > 0 ? seconds < max - TINY : seconds > min + TINY,
    )
    if (movable.length === 0) break
    for (const item of movable)
      item.seconds = clamp(item.seconds + missing / movable.length, item.min, item.max)
  }
  return lengths.map(({ seconds }) => seconds)
}
