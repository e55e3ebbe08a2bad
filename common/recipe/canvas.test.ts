/*
 * Checks which size wins when a recipe gives several or none, and that the ratio is reduced.
 */
import { expect, test } from 'vitest'
import { canvasFromRecipe } from '.'

test.each([
  [
    { render_settings: { width: 1080, height: 1920 }, source: { resolution: { width: 1920, height: 1080 } } },
    '1080 1920 9:16',
  ],
  [{ render_settings: { resolution: { width: 1366, height: 768 } } }, '1366 768 683:384'],
  [{ source: { resolution: { width: 1280, height: 720 } } }, '1280 720 16:9'],
  [{}, '1920 1080 16:9'],
])('the picture of %j is %s', (recipe, expected) => {
  // Joining relies on the key order width, height, aspectRatio.
  expect(Object.values(canvasFromRecipe(recipe)).join(' ')).toBe(expected)
})
