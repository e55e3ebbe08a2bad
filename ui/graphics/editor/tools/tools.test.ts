/*
 * Checks how many tools a row of a given width shows, and that none gets lost or changes order.
 */
import { expect, test } from 'vitest'
import { fittingTools, GRAPHIC_TOOLS } from './tools'

test.each([
  [700, 10],
  [300, 8],
  [60, 0],
  [0, 0],
])('in %i pixels %i tools are in sight, and the menu has the others', (width, count) => {
  // At 60 pixels, 60 - 28 - 9 leaves 23, too little for one button of 28.
  const { shown, hidden } = fittingTools(width)
  expect(shown.flat()).toHaveLength(count)
  expect([...shown.flat(), ...hidden]).toEqual(GRAPHIC_TOOLS.flat())
})
