/*
 * Feeds applyDeflicker plain grey pictures with a made-up past and reads the first byte of the
 * result. A steady flicker has to come out level, while a sudden change has to pass untouched.
 */
import { expect, test } from 'vitest'
import type { Pixels } from '../../types'
import { applyDeflicker } from './deflicker'

const grey = (code: number): Pixels => ({
  width: 28,
  height: 4,
  data: new Uint8ClampedArray(28 * 4 * 4).fill(code),
})
/** Lamps on mains of 50 Hz, filmed with 30 pictures a second, are as bright again every third picture. */
const lampAt = (n: number, depth: number) => Math.round(120 + depth * Math.cos((2 * Math.PI * n) / 3))

test.each([
  ['50hz', 12],
  ['auto', 12],
  ['50hz', 45],
  ['auto', 45],
])('takes the flicker of lamps out of a film (%s, by %i of 120)', (mode, depth) => {
  // Mains of 50 Hz give 10 waves of light in 3 pictures, so '50hz' takes the mean of 3 of them;
  // 'auto' goes by the range of 6, which is two whole beats.
  const drawn = Array.from({ length: 6 }, (_, i) => {
    const n = i + 10
    const frame = { fps: 30, earlierFrame: (ago: number) => grey(lampAt(n - ago, depth)) }
    return applyDeflicker(grey(lampAt(n, depth)), { frameRange: 6, mode }, frame).data[0]!
  })
  expect(Math.max(...drawn) - Math.min(...drawn)).toBeLessThanOrEqual(1)
})

test.each<[string, own: number, earlier: (ago: number) => number]>([
  ['the first picture after a cut', 200, () => 30],
  ['the first picture in the light of another lamp', 150, () => 100],
  ['a flash', 250, () => 100],
  ['the picture after a flash', 100, (ago) => (ago === 1 ? 250 : 100)],
])('leaves %s alone', (_, own, earlier) => {
  // After the flash, the earlier lights are 2.5, 1, 1, 1 and 1 times the own one: 2.5 is left out
  // and the mean stays 1.
  const frame = { fps: 30, earlierFrame: (ago: number) => grey(earlier(ago)) }
  expect(applyDeflicker(grey(own), { frameRange: 5, mode: 'auto' }, frame).data[0]).toBe(own)
})
