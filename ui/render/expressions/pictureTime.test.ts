/*
 * Checks on a faked clock that the time limit per picture stops slow expressions, spares quick
 * ones, and applies neither before limitPictures nor inside withoutLimit.
 */
import { expect, test, vi } from 'vitest'
import { ExpressionEngine, expressionErrorsFor, limitPictures, loadExpressions, withoutLimit } from '.'

const CLIPS = 10
/** Each takes 900 ms, which no single limit forbids. */
const SLOW = Array.from(
  { length: CLIPS },
  (_, i) => `for (let n = 0; n < 90; n++) thisProperty.valueAtTime(n)\n${i + 1}`,
)

test('slow code of many clips holds up pictures of films only, and no quick code', async () => {
  await loadExpressions()
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const valueAtTime = () => {
    // Only this call moves the clock, so 90 of them make 900 ms and quick code takes 0.
    now += 10
    return 0
  }
  const draw = () => {
    const start = now
    const values = [...SLOW, 'value + 1'].map((__customCode, i) => {
      const context = { thisProperty: 'posX', thisLayer: { id: `${i}` }, valueAtTime }
      return ExpressionEngine('custom', { __customCode }, 0, 7, 4, context)
    })
    return { values, took: now - start }
  }

  const whole = { values: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 8], took: 9000 }
  expect(draw()).toEqual(whole)
  limitPictures()
  expect(withoutLimit(draw)).toEqual(whole)
  // Lets the queued microtask run that gives the next picture its own time.
  await null
  for (let picture = 0; picture < 50; picture++) {
    const { values, took } = draw()
    expect(values).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8])
    expect(took).toBeLessThan(500)
    expect(['0', `${CLIPS}`].map((clip) => expressionErrorsFor(clip).size)).toEqual([1, 0])
    await null
  }
  // By now each slow code was waited for in vain so long that it is refused without running.
  expect(draw().took).toBe(0)
})
