/*
 * Tests the stall watchdog, the wording of a silence and the step clock on fake timers, so that
 * hours pass at once and the expected times of day are fixed. Date.now moves along with the
 * intervals, so the watchdog's looks come at their proper moments and do not count as late.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { beatAllWatchdogs, describeSilence } from '.'
import { stepClock } from './stepClock'
import { createStallWatchdog } from './watchdog'

const MINUTE = 60_000
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 0, 1, 12, 0, 0) }))
afterEach(() => void vi.useRealTimers())

test('a run that says nothing for half an hour hangs; one that waits for its user does not', async () => {
  const onStall = vi.fn()
  const watchdog = createStallWatchdog({ onStall })
  vi.advanceTimersByTime(29 * MINUTE)
  watchdog.beat('Analyse')
  vi.advanceTimersByTime(29 * MINUTE)
  // Without a text the beat resets the silence but leaves 'Analyse' as the last sign of life,
  // which the stall names below.
  beatAllWatchdogs()
  let answer = () => {}
  const wait = watchdog.whileWaiting(
    new Promise<void>((resolve) => {
      answer = resolve
    }),
  )
  vi.advanceTimersByTime(300 * MINUTE)
  expect(onStall).not.toHaveBeenCalled()
  answer()
  await wait
  vi.advanceTimersByTime(29 * MINUTE)
  expect(onStall).not.toHaveBeenCalled()
  // The end of the wait was a beat. The look at exactly 30 minutes reports, since only a shorter
  // silence is let through.
  vi.advanceTimersByTime(2 * MINUTE)
  expect(onStall.mock.calls).toEqual([[{ silentMs: 30 * MINUTE, what: 'Analyse' }]])
  vi.advanceTimersByTime(300 * MINUTE)
  expect(onStall).toHaveBeenCalledTimes(1)
})

test.each([
  [20_000, '1 Minute'],
  [30 * MINUTE, '30 Minuten'],
  [61 * MINUTE, '1 Stunde 1 Minute'],
  [120 * MINUTE, '2 Stunden'],
])('%d ms are told as %s', (ms, text) => {
  expect(describeSilence(ms)).toBe(text)
})

test('the steps of a run are summed up in the order in which they began', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const clock = stepClock()
  clock.start('Analyse')
  vi.advanceTimersByTime(5000)
  await clock.time('Nichts', () => {})
  clock.start('Transcode')
  clock.start('Analyse')
  vi.advanceTimersByTime(3_600_000)
  clock.end('Transcode')
  clock.closeAll()
  // Transcode ended first, yet Analyse began first and leads. Its second start was ignored, so it
  // spans 5 s + 3600 s = 1:00:05. Nichts took 0 ms and is left out.
  expect(clock.summary()).toBe(
    'Zeiten der Schritte — gesamt 1:00:05 (12:00:00–13:00:05): Analyse 1:00:05 (12:00:00–13:00:05) · Transcode 1:00:00 (12:00:05–13:00:05)',
  )
  vi.restoreAllMocks()
})
