import { expect, test } from 'vitest'
import { fittingTools, hiddenTools } from './fitting'
import { nextTime } from './jumps'
import { toolsForMenu } from './tools'
import { sliderToZoom, zoomToSlider } from './zoom'

test.each([1300, 900, 500, 250, 40])('at %i px every tool is a button or in the menu', (width) => {
  const shown = fittingTools(width)
  const menu = new Set(toolsForMenu(hiddenTools(shown)).map(({ key }) => key))
  for (const key of hiddenTools(shown)) {
    if (key !== 'split' && key !== 'delete') expect(menu.has(key), key).toBe(true)
  }
  expect(shown.has('more')).toBe(true)
})

test('jumps skip what lies at the playhead itself', () => {
  const times = [1, 4, 9]
  expect(nextTime(times, 4.00005, 1, 0.0001)).toBe(9)
  expect(nextTime(times, 4, -1, 0.01)).toBe(1)
  expect(nextTime(times, 9, 1, 0.01)).toBeNull()
})

test('the zoom slider covers the whole range evenly for the eye', () => {
  expect([0, 0.5, 1].map((position) => Number(sliderToZoom(position).toFixed(1)))).toEqual([0.4, 8.9, 200])
  expect(zoomToSlider(sliderToZoom(0.3))).toBeCloseTo(0.3)
})
