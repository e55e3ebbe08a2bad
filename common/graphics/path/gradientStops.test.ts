/*
 * Checks how the stops of a gradient are read, written, sampled and edited. The two stops below
 * are shared by the tests and often handed over in reverse, because sampling has to sort for
 * itself while an index counts in the order of the list. Some edits without effect are compared by
 * identity, since the same list has to come back.
 */
import { expect, test } from 'vitest'
import {
  addGradientStop,
  gradientColorAt,
  gradientCss,
  moveGradientStop,
  parseGradientStops,
  patchGradientStop,
  removeGradientStop,
  serializeGradientStops,
} from './gradientStops'

const RED = { offset: 0, color: '#ff0000', opacity: 100 }
const BLUE = { offset: 1, color: '#0000ff', opacity: 50 }

test('a gradient is written as it was made, and read without what is no colour', () => {
  const text = serializeGradientStops([{ offset: 0.123456, color: '#AABBCC', opacity: 33.3333 }, RED])
  expect(text).toBe(
    '[{"offset":0.1235,"color":"#AABBCC","opacity":33.33},{"offset":0,"color":"#ff0000","opacity":100}]',
  )
  expect(parseGradientStops(text)[0]).toEqual({ offset: 0.1235, color: '#aabbcc', opacity: 33.33 })
  expect(parseGradientStops('[{"offset":"x","color":"#ffffff"},{"offset":0,"color":"url(x)"},7]')).toEqual([])
  expect(parseGradientStops('no list')).toEqual([])
})

test('a new colour changes nothing yet and stands last, whatever the order', () => {
  // Halfway between red at 100 percent and blue at 50 the opacity is 75, and 127.5 in both
  // channels is written as 80.
  const { stops, index } = addGradientStop([BLUE, RED], 0.5)
  expect(stops[index]).toEqual({ offset: 0.5, color: '#800080', opacity: 75 })
  expect(index).toBe(2)
})

test.each([
  [-1, '#ff0000'],
  [0.25, '#bf0040'],
  [2, '#0000ff'],
])('at %d the gradient is %s', (place, color) => {
  expect(gradientColorAt([BLUE, RED], place).color).toBe(color)
})

test('of two colours at one place the first one counts there', () => {
  const white = { offset: 0.5, color: '#ffffff', opacity: 100 }
  expect(gradientColorAt([RED, white, { ...white, color: '#000000' }, BLUE], 0.5).color).toBe('#ffffff')
})

test('edits that change nothing give the same list', () => {
  const stops = [RED, BLUE]
  expect(moveGradientStop(stops, 0, -3)).toBe(stops)
  expect(patchGradientStop(stops, 5, {})).toBe(stops)
  expect(removeGradientStop([RED], 0)).toEqual([RED])
  // A number that is none falls back to 100, not to the 50 the stop had before.
  expect(patchGradientStop(stops, 1, { opacity: Number.NaN })[1]!.opacity).toBe(100)
  expect(gradientCss([])).toBe('transparent')
})
