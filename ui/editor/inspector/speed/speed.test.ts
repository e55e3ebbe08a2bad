import { expect, test } from 'vitest'
import { curveHeightToRate, positionToRate, rateToCurveHeight, rateToPosition, zoomedWindow } from './scale'

test.each([0.1, 0.3, 0.5, 1, 1.7, 2, 5, 10])('a speed of %s is found where it is drawn', (rate) => {
  expect(positionToRate(rateToPosition(rate))).toBeCloseTo(rate, 9)
  expect(curveHeightToRate(rateToCurveHeight(rate))).toBeCloseTo(rate, 9)
})

test('zooming keeps the time under the pointer, and stays inside of the clip', () => {
  const view = zoomedWindow({ t0: 0, t1: 1 }, 0.5, 0.25)
  expect(view.t0 + 0.25 * (view.t1 - view.t0)).toBeCloseTo(0.25)
  expect(zoomedWindow({ t0: 0.9, t1: 1 }, 0.001, 1)).toEqual({ t0: 0.98, t1: 1 })
})
