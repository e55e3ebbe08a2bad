import { expect, test } from 'vitest'
import { computeTracksDuration, formatDurationLabel } from './timelineFile'

test.each([
  [-3, '0:00'],
  [Number.NaN, '0:00'],
  [59.4, '0:59'],
  [59.5, '1:00'],
  [3723.4, '1:02:03'],
  [36000, '10:00:00'],
])('%d s reads %s', (seconds, label) => expect(formatDurationLabel(seconds)).toBe(label))

test('the length is the last end of any clip; what is no number does not count', () => {
  const clips = [{ start: 10, duration: 5 }, { duration: 12 }, { start: '90', duration: 1 }, {}]
  expect(computeTracksDuration([{ clips: [] }, { clips }, {}])).toBe(15)
  expect(computeTracksDuration('tracks')).toBe(0)
})
