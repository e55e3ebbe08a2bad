/** Repeats itself for the same seed. */
export function chance(seed: number) {
  let state = seed
  const below = (limit: number) => {
    state = (state + 0x6d2b_79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 0x1_0000_0000) * limit)
  }
  return {
    below,
    one: <T>(list: readonly T[]): T => list[below(list.length)]!,
    /** Seconds, on a frame. */
    time: (limit: number) => below(limit * 30) / 30,
  }
}

export type Chance = ReturnType<typeof chance>
