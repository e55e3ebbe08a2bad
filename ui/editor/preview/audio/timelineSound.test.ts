import { expect, test } from 'vitest'
import { TimelineSound } from './timelineSound'

test('levels and spectrum follow the sound at a time', () => {
  // A second of silence, then a tone in the middle of the fourth bin.
  const samples = Float32Array.from({ length: 32_000 }, (_, i) =>
    i < 16_000 ? 0 : 0.2 * Math.sin((2 * Math.PI * 4 * i) / 256),
  )
  const sound = new TimelineSound(samples, 60)
  expect(sound.levelAt(60.5, 30)).toBe(0)
  expect(sound.levelAt(61.5, 30)).toBeCloseTo((4 * 0.2) / Math.SQRT2, 1)
  const spectrum = [...sound.spectrumAt(61.5)]
  expect(spectrum.indexOf(Math.max(...spectrum))).toBe(4)
  expect(sound.levelAt(69, 30)).toBe(0)
})
