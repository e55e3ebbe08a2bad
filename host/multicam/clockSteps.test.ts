import { expect, test } from 'vitest'
import { clockSteps } from './clockSteps'
import { SAMPLE_RATE } from './outline'
import { recorded, scene } from './testing'

test('a clock that runs away is put right in pauses, before anybody sees it', () => {
  const sound = recorded(scene(600, 3), 0, 600)
  // 30 ms in ten minutes.
  const place = { offset: -100, pace: 1.00005 }
  const { offset, anew = [] } = clockSteps(sound, place)
  expect(anew.length).toBeGreaterThan(0)
  const steps = [{ from: 0, offset }, ...anew]
  for (let time = 0; time < 600; time++) {
    const put = steps.findLast(({ from }) => from <= time)!
    expect(Math.abs(put.offset - (place.offset + time * (place.pace - 1)))).toBeLessThan(0.01)
  }
  for (const { from } of anew) {
    const around = sound.subarray((from - 0.02) * SAMPLE_RATE, (from + 0.02) * SAMPLE_RATE)
    expect(Math.max(...around.map(Math.abs))).toBeLessThan(1000)
  }
  expect(clockSteps(sound, { offset: 5, pace: 1.000001 }).anew).toBeUndefined()
})
