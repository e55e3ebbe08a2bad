import { expect, test } from 'vitest'
import { crossCorrelateAudio } from './correlate'

/** Repeatable noise with a clap in it. */
function recording(seconds: number, clapAt: number, seed: number, rate = 2000): Float32Array {
  let state = seed
  const noise = () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647 - 0.5
  }
  const clap = Math.round(clapAt * rate)
  return Float32Array.from({ length: seconds * rate }, (_, i) => {
    const since = i - clap
    return 0.05 * noise() + (since >= 0 && since < 200 ? Math.sin(since * 1.7) * Math.exp(-since / 40) : 0)
  })
}

test.each([
  [3, 5, -2],
  [5, 3, 2],
  [4, 4, 0],
  [1, 9.5, -8.5],
])('claps at %f and %f s lie %f s apart', (first, second, expected) => {
  const { lag, score } = crossCorrelateAudio(recording(30, first, 1), recording(20, second, 7), 20_000)
  expect(lag / 2000).toBe(expected)
  expect(score).toBeGreaterThan(0.3)
})

test('long recordings are compared piece by piece with the same result as at once', () => {
  const sound = recording(120, 90, 3)
  expect(crossCorrelateAudio(sound, sound.subarray(777), 1000)).toMatchObject({ lag: 777 })
  expect(crossCorrelateAudio(sound.subarray(777), sound, 1000)).toMatchObject({ lag: -777 })
})

test('a moment in common is not taken for a whole scene', () => {
  const { lag } = crossCorrelateAudio(recording(4, 2, 1), recording(4, 3, 5), 8000)
  expect(lag / 2000).toBe(-1)
  expect(crossCorrelateAudio(new Float32Array(), new Float32Array(5), 3)).toEqual({ lag: 0, score: 0 })
})
