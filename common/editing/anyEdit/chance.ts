import { seededRandom } from '@/common/random'

/** Repeats itself for the same seed. */
export function chance(seed: number) {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  return {
    below,
    one: <T>(list: readonly T[]): T => list[below(list.length)]!,
    /** Seconds, on a frame. */
    time: (limit: number) => below(limit * 30) / 30,
  }
}

export type Chance = ReturnType<typeof chance>
