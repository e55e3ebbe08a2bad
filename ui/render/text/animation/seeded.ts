/*
 * Shuffles 0 to n − 1 with a seeded generator and keeps up to 32 results, so callers share one
 * array per length and seed.
 */
import { seededRandom } from '@/common/random'

const MOST_KEPT = 32
const permutations = new Map<string, readonly number[]>()

/** 0 to n − 1 in an order that is always the same for a seed. */
export function seededPermutation(n: number, seed: number): readonly number[] {
  const key = `${n}:${seed}`
  const known = permutations.get(key)
  if (known) return known
  const random = seededRandom(seed)
  const order = Array.from({ length: n }, (_, i) => i)
  for (let i = n - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[order[i], order[j]] = [order[j]!, order[i]!]
  }
  // A Map iterates in insertion order, so its first key is the oldest entry.
  if (permutations.size >= MOST_KEPT) permutations.delete(permutations.keys().next().value!)
  permutations.set(key, order)
  return order
}
