import { expect, test } from 'vitest'
import type { Pixels } from '../../types'
import { applyDeflicker } from './deflicker'

const grey = (code: number): Pixels => ({
  width: 28,
  height: 4,
  data: new Uint8ClampedArray(28 * 4 * 4).fill(code),
})
/** Lamps on mains of 50 Hz, filmed with 30 pictures a second, are as bright again every third picture. */
const lampAt = (n: number) => Math.round(120 + 12 * Math.cos((2 * Math.PI * n) / 3))

test.each(['50hz', 'auto'])('takes the flicker of lamps out of a film (%s)', (mode) => {
  const drawn = Array.from({ length: 6 }, (_, i) => {
    const n = i + 10
    const frame = { fps: 30, earlierFrame: (ago: number) => grey(lampAt(n - ago)) }
    return applyDeflicker(grey(lampAt(n)), { frameRange: 6, mode }, frame).data[0]!
  })
  expect(Math.max(...drawn) - Math.min(...drawn)).toBeLessThanOrEqual(1)
})

test('leaves the first picture after a cut alone', () => {
  const frame = { fps: 30, earlierFrame: () => grey(30) }
  expect(applyDeflicker(grey(200), { frameRange: 5, mode: 'auto' }, frame).data[0]).toBe(200)
})
