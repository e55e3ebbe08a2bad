import { Lru } from '@/common/basics'

/** Numbers in [0, 1) that are the same for the same seed, so that a film looks like its preview. */
export function seededRandom(seed: number): () => number {
  let state = Math.floor(seed) >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const permutations = new Lru<readonly number[]>(32)

/** 0 to n − 1 in an order that is always the same for a seed. */
export const seededPermutation = (n: number, seed: number): readonly number[] =>
  permutations.get(`${n}:${seed}`, () => {
    const random = seededRandom(seed)
    const order = Array.from({ length: n }, (_, i) => i)
    for (let i = n - 1; i > 0; i--) {
      const j = Math.floor(random() * (i + 1))
      ;[order[i], order[j]] = [order[j]!, order[i]!]
    }
    return order
  })
