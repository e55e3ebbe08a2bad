import { SAMPLE_RATE } from './outline'

function randomFrom(seed: number) {
  let state = seed * 7919 + 17
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647 - 0.5
  }
}

/** People who talk in bursts, for tests; with a seed of 0 nobody does. A clap lies at a second of it. */
export function scene(seconds: number, seed: number, clapAt = -1): Float32Array {
  const random = randomFrom(seed)
  let [loudness, until] = [0, 0]
  return Float32Array.from({ length: seconds * SAMPLE_RATE }, (_, i) => {
    if (i >= until && seed) {
      loudness = Math.max(0, random() * 0.6)
      until = i + (0.08 + 0.3 * (random() + 0.5)) * SAMPLE_RATE
    }
    const since = i / SAMPLE_RATE - clapAt
    const clap =
      clapAt >= 0 && since >= 0 && since < 0.05 ? Math.sin(since * 5655) * Math.exp(-60 * since) : 0
    return loudness * random() + clap
  })
}

/** A song whose bars have the same drums, under a singer. */
export function song(seconds: number, seed: number): Float32Array {
  const [bar, singer] = [scene(1.937, seed), scene(seconds, seed + 1)]
  return singer.map((voice, i) => 0.1 * voice + bar[i % bar.length]!)
}

/** It as it is heard at the back of a church: from the walls louder than by itself, and dying away. */
export function inChurch(heard: Float32Array): Float32Array {
  const random = randomFrom(7)
  const walls = [0, 14, 31, 44].map((ms, i) => [ms * 8, [0.4, 0.6, 0.9, 0.5][i]!] as const)
  const stone = Array.from({ length: 90 }, (_, i) => [100 + 40 * i, random() * Math.exp(-i / 30)] as const)
  const sum = new Float32Array(heard.length)
  for (const [late, loud] of [...walls, ...stone])
    for (let i = late; i < sum.length; i++) sum[i]! += loud * heard[i - late]!
  return sum
}

/** It as a camera in an office hears it, from one wall half as loud. */
export const inOffice = (heard: Float32Array) =>
  heard.map((sample, i) => sample + 0.5 * (heard[i - 184] ?? 0))

let microphones = 100

/** A stretch of it as one more microphone hears it, whose clock may run slower. */
export function recorded(heard: Float32Array, from: number, seconds: number, pace = 1): Int16Array {
  const noise = randomFrom(++microphones)
  return Int16Array.from({ length: seconds * SAMPLE_RATE }, (_, i) => {
    const at = from * SAMPLE_RATE + i * pace
    const [before, part] = [Math.floor(at), at % 1]
    const sample = (heard[before] ?? 0) * (1 - part) + (heard[before + 1] ?? 0) * part
    return 20_000 * (sample + 0.04 * noise())
  })
}
