import { expect, test } from 'vitest'
import { type AutoExposure, autoExposureAt, autoExposureFilter, smoothExposureOffset } from '.'

test('an offset comes near its target step by step', () => {
  const first = smoothExposureOffset(0, 1)
  expect(first).toBeCloseTo(0.15)
  expect(smoothExposureOffset(first, 1)).toBeCloseTo(0.2775)
})

const faces = [
  [0, 0.5],
  [1, 0.5],
  [2, 0.25],
  [3, 0.02],
  [4, null],
] as const

test.each([
  ['a face as bright as usual', 0, 0],
  ['a darker one', 2, 1],
  ['on the way to it', 1.5, 0.5],
  ['one that would need too much', 3, 2],
  ['none at all', 4, 0],
  ['after the last measurement', 9, 0],
])('%s', (_, time, stops) => {
  const settings: AutoExposure = { enabled: true, smoothing: 0, faces }
  // The usual light is the middle one of all.
  const usual = { ...settings, faces: [...faces, [5, 0.5], [6, 0.5], [7, null]] as typeof settings.faces }
  expect(autoExposureAt(usual, time)).toBeCloseTo(stops)
  expect(autoExposureAt({ ...usual, enabled: false }, time)).toBe(0)
})

test.each([0.5, 2.5])('the light has followed a face after five seconds that is known every %d s', (step) => {
  const faces = Array.from({ length: 60 / step }, (_, i) => [i * step, i * step < 40 ? 0.5 : 0.25] as const)
  expect(autoExposureAt({ enabled: true, faces }, 45)).toBeGreaterThan(0.8)
})

test('a clip without faces keeps its light', () => {
  expect(autoExposureFilter({ enabled: true, faces: [[0, null]] }, 0)).toBe('')
  expect(autoExposureFilter({ enabled: true, smoothing: 0, faces: [[0, 0.14]] }, 0)).toBe(
    'brightness(200.0%)',
  )
})
