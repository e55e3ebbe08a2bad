export { fnv1aHash32 } from '@/common/hash'

/** A number from -1 to 1 that depends on nothing but its arguments. */
export function noiseHash(seed: number, channel: number, n: number): number {
  let h = Math.imul(seed, 2654435761) ^ Math.imul(channel + 1, 2246822507) ^ Math.imul(n, 3266489909)
  h = Math.imul(h ^ (h >>> 16), 2146121005)
  h = Math.imul(h ^ (h >>> 15), 2221713035)
  h ^= h >>> 16
  return ((h >>> 0) / 4294967295) * 2 - 1
}

export const smoothstep = (t: number): number => t * t * (3 - 2 * t)

/** A smooth curve from -1 to 1, another one for each channel. */
export function valueNoise1D(seed: number, channel: number, x: number): number {
  const i = Math.floor(x)
  const a = noiseHash(seed, channel, i)
  return a + (noiseHash(seed, channel, i + 1) - a) * smoothstep(x - i)
}
