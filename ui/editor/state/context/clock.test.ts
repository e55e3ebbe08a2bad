/*
 * Drives the playback clock by hand, without a page or real time. A test sets the clock up, calls
 * play or a shuttle key, and then hands out display frames at chosen seconds; the clock moves just
 * when such a frame arrives. Unless a test says otherwise, the film lasts 10 seconds at 30 frames
 * per second.
 */
import { expect, test } from 'vitest'
import { type ClockOptions, PlayheadClock } from './clock'

/** A clock whose display frames the test hands out. */
function drivenClock(options: ClockOptions = {}) {
  let now = 0
  // One slot is enough, as the clock has at most one request open at a time.
  let pending: ((timestamp: number) => void) | null = null
  const clock = new PlayheadClock({
    duration: 10,
    now: () => now,
    requestFrame: (callback) => {
      pending = callback
      return 1
    },
    cancelFrame: () => {
      pending = null
    },
    ...options,
  })
  return {
    clock,
    frameAt(seconds: number) {
      now = seconds * 1000
      const callback = pending
      // Emptied before the call, because the callback asks for the next frame from inside;
      // clearing it afterwards would lose that request and stop the clock.
      pending = null
      callback?.(now)
    },
  }
}

test('publishes at most once a project frame, however fast the display refreshes', () => {
  const { clock, frameAt } = drivenClock()
  let published = 0
  clock.subscribeTime(() => published++)
  clock.play()
  // Starting tells the listeners too, which must not count here.
  published = 0
  for (let frame = 1; frame <= 120; frame++) frameAt(frame / 120)
  expect(published).toBeGreaterThanOrEqual(29)
  expect(published).toBeLessThanOrEqual(31)
  // Plain playing leaves the anchor where it began; the time is computed from it afresh on each
  // frame, so no rounding adds up.
  expect(clock.getClockAnchor()).toEqual({ perfMs: 0, timeline: 0, rate: 1 })
})

test('loops over the region in both directions', () => {
  const { clock, frameAt } = drivenClock()
  clock.setLoop({ enabled: true, start: 2, end: 5 })
  clock.seek(5 - 0.1)
  clock.play()
  frameAt(0.4)
  // 4.9 + 0.4 is 0.3 past the end, and the loop carries that on from 2.
  expect(clock.currentTime).toBeCloseTo(2.3)
  clock.shuttleReverse()
  frameAt(0.4 + 0.5)
  // Backwards, 2.3 - 0.5 lies 0.2 before the beginning, which is taken off the end at 5.
  expect(clock.currentTime).toBeCloseTo(4.8)
  expect(clock.playing).toBe(true)
})

// The first two start at or behind the end, so play itself moves them to 2. The others cross the
// end on the second frame: 9.8 + 0.4 is 0.2 past 10, which gives 8.2.
test.each([
  ['behind the region it begins with that', 2, 5, 6.5, [2.1, 2.4]],
  ['at its end too', 2, 5, 5, [2.1, 2.4]],
  ['with no end the region lasts to the end of the film', 8, null, 9.8, [9.9, 8.2]],
  ['with no beginning it lasts from the first picture', null, 3, 2.8, [2.9, 0.2]],
] as const)('in a loop, %s', (_, start, end, from, places) => {
  const { clock, frameAt } = drivenClock()
  clock.setLoop({ enabled: true, start, end })
  clock.seek(from)
  clock.play()
  const seen = [0.1, 0.4].map((time) => {
    frameAt(time)
    return Number(clock.currentTime.toFixed(3))
  })
  expect(seen).toEqual(places)
})

test('rests at the beginning of the picture that it shows', () => {
  const { clock, frameAt } = drivenClock({ fps: 25 })
  clock.play()
  frameAt(1.07)
  clock.pause()
  // 1.07 s is 26.75 pictures at 25 a second; picture 26 begins at 1.04.
  expect(clock.currentTime).toBe(1.04)
})

// 5.01 s is picture 125.25, between 125 at 5 s and 126 at 5.04 s. From a whole picture a step must
// go a full one further, in spite of rounding errors.
test.each([
  ['stepForward', 5.01, 5.04],
  ['stepBackward', 5.01, 5],
  ['stepForward', 5.04, 5.08],
  ['stepBackward', 5.04, 5],
] as const)(
  '%s from %s s, perhaps the end of a clip between two pictures, goes to the one beside',
  (step, from, to) => {
    const { clock } = drivenClock({ fps: 25 })
    clock.seek(from)
    clock[step]()
    expect(clock.getTime()).toBeCloseTo(to, 9)
  },
)

test('marks without loop playback do not stop the picture behind them', () => {
  const { clock, frameAt } = drivenClock()
  clock.setLoop({ enabled: false, start: 2, end: 5 })
  clock.seek(6)
  clock.play()
  frameAt(1)
  expect(clock.currentTime).toBeCloseTo(7)
})

test('ends exactly at the play range, and plays on to the project end the next time', () => {
  const { clock, frameAt } = drivenClock()
  clock.setPlayRangeEnd(4)
  clock.play()
  clock.shuttleForward()
  frameAt(3)
  // At double speed three seconds reach 6, but the clock is set back to 4 exactly, and the rate
  // returns to 1.
  expect([clock.currentTime, clock.playing, clock.playbackRate]).toEqual([4, false, 1])
  clock.play()
  frameAt(20)
  expect(clock.currentTime).toBe(10)
  expect(clock.atEnd).toBe(true)
  // Playing from the very end starts over.
  clock.play()
  expect(clock.currentTime).toBe(0)
})

// The range ends at 4 and the playhead then rests at 2. A loop with another end must give way to
// it.
test.each([
  ['', {}],
  [', also where all is played in a loop', { enabled: true }],
  [', or the marked part', { enabled: true, start: 5, end: 8 }],
])('goes back to the place around which it played%s', (_, loop) => {
  const { clock, frameAt } = drivenClock()
  clock.setLoop({ enabled: false, ...loop })
  clock.setPlayRangeEnd(4, 2)
  clock.play()
  frameAt(3)
  frameAt(5)
  expect([clock.currentTime, clock.playing]).toEqual([2, false])
  clock.setLoop({ enabled: false })
  clock.setPlayRangeEnd(4, 2)
  clock.play()
  // Going elsewhere drops the range, so playing runs past 4 and does not return to 2.
  clock.seek(6)
  frameAt(6)
  expect([clock.currentTime, clock.playing]).toEqual([7, true])
})

test('shuttles faster with each press and starts backwards from the very end', () => {
  const { clock, frameAt } = drivenClock()
  const rates = (press: () => void) =>
    [1, 2, 3, 4].map(() => {
      press()
      return clock.playbackRate
    })
  expect(rates(clock.shuttleForward)).toEqual([1, 2, 4, 8])
  clock.shuttleStop()
  expect(rates(clock.shuttleReverse)).toEqual([-1, -2, -4, -8])
  clock.pause()
  clock.seek(10)
  // Play would jump to the beginning from here; the shuttle keeps the place, so that it can run
  // back from the end.
  clock.shuttleReverse()
  frameAt(0)
  frameAt(1)
  expect(clock.currentTime).toBeCloseTo(9)
  frameAt(60)
  expect([clock.currentTime, clock.playing, clock.playbackRate]).toEqual([0, false, 1])
})

// Rates are held between 0.1 and 8. Zero and NaN count as no rate at all and give 1, not the lower
// limit.
test.each([
  [20, 8],
  [0, 1],
  [0.01, 0.1],
  [Number.NaN, 1],
])('a playback rate of %s becomes %s', (wanted, rate) => {
  const { clock } = drivenClock()
  clock.setPlaybackRate(wanted)
  expect(clock.playbackRate).toBe(rate)
})

test('holds the playhead within the project, also when it gets shorter', () => {
  const { clock } = drivenClock()
  clock.seek(99)
  expect(clock.currentTime).toBe(10)
  clock.setDuration(4)
  expect(clock.currentTime).toBe(4)
  clock.seek(-3)
  expect(clock.currentTime).toBe(0)
})

// Two seconds at 30 frames make 60 pictures. The same range again finds them all kept; a range
// with another start empties the cache first, since its keys count from the start of the range and
// would name the wrong pictures.
test('a RAM preview renders each frame once, plays, and never shows the pictures of another range', async () => {
  const frames = new Map<number, { width: number; height: number; close(): void }>()
  const { clock } = drivenClock({
    frameCache: {
      has: (key) => frames.has(key),
      put: (key, frame) => void frames.set(key, frame),
      clear: () => frames.clear(),
      getCachedRange: () => (frames.size ? { start: 0, end: frames.size - 1 } : null),
      getCachedRanges: () => [],
    },
  })
  const rendered: number[] = []
  const render = (_index: number, time: number) => {
    rendered.push(time)
    return { width: 1, height: 1, close() {} }
  }
  await clock.startRAMPreview(render, { start: 2, end: 4 })
  expect(rendered).toHaveLength(60)
  expect([clock.currentTime, clock.playing]).toEqual([2, true])
  await clock.startRAMPreview(render, { start: 2, end: 4 })
  expect(rendered).toHaveLength(60)
  await clock.startRAMPreview(render, { start: 6, end: 7 })
  expect(rendered.at(60)).toBe(6)
  // Frame 0 is the one at 6 s, so a second of film fills 0 to 29.
  expect(clock.cachedRange).toEqual({ start: 0, end: 29 })
})
