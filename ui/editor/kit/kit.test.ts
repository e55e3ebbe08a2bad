import { expect, test } from 'vitest'
import { parseHexColor } from './hexColor'
import { resizeSplitPair } from './splitSizes'

test.each([
  ['a flexible neighbour gives way', [300, null], 0, 1000, 1000, [880, null]],
  ['both keep their minimum', [200, 200], 0, 1e6, 400, [280, 120]],
  ['no room for two minimums', [100, 100], 0, 20, 200, [100, 100]],
  ['not measured yet, flexible pane first', [null, 200], 0, 20, 0, [null, 200]],
  ['no such handle', [200, 200], 1, 20, 400, [200, 200]],
] as const)('resizing two panes: %s', (_name, sizes, index, distance, available, result) => {
  expect(resizeSplitPair(sizes, index, distance, available, 120)).toEqual(result)
})

test.each([
  ['AbC123', '#abc123'],
  ['#abc', null],
  ['#12345678', null],
  ['', null],
])('the typed colour "%s" is %s', (text, color) => {
  expect(parseHexColor(text)).toBe(color)
})
