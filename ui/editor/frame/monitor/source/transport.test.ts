/*
 * Checks how SourceTransport keeps time, alone and with a media element attached. Time passes only
 * when a test advances the fake timers, and animation frames are timeouts of 16 ms so that they
 * advance too. Without an element the transport counts the time itself; with one, a test sets
 * currentTime by hand to say how far the film has got, then looks at what the transport makes of
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SourceTransport } from './transport'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', (draw: FrameRequestCallback) =>
    setTimeout(() => draw(performance.now()), 16),
  )
  // The replaced request returns a timeout's handle, so clearTimeout is what cancels it.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})
// Real timers and globals come back after each test, or a stub would leak into the next.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('each press of a direction doubles the speed, and backwards ends at the start', () => {
  const transport = new SourceTransport({ duration: 60, fps: 25 })
  // Three presses give the rates 1, 2 and 4, so one second covers 4.
  for (let press = 0; press < 3; press++) transport.shuttle(1)
  vi.advanceTimersByTime(1000)
  expect(transport.getTime()).toBeCloseTo(4, 0)
  // The other direction starts at -1 and does not slow down from 4. Five seconds back from 4 would
  // pass 0, so it rests there with rate 0.
  transport.shuttle(-1)
  expect(transport.view.get().rate).toBe(-1)
  vi.advanceTimersByTime(5000)
  expect(transport.view.get()).toEqual({ time: 0, rate: 0 })
})

test('a step stops what plays, and playing from the end begins again', () => {
  const transport = new SourceTransport({ duration: 10, fps: 25, initialTime: 4 })
  transport.play()
  transport.step(1)
  // One frame at 25 fps lasts 0.04 seconds.
  expect(transport.view.get()).toEqual({ time: 4.04, rate: 0 })
  // 99 lies beyond the 10 seconds and lands on the end, from where play starts at 0.
  transport.seek(99)
  transport.play()
  vi.advanceTimersByTime(500)
  expect(transport.getTime()).toBeCloseTo(0.5, 0)
})

/**
 * Gives a running transport with the least an element needs; tests that want more add it to the
 * same film object.
 */
function playing(duration: number) {
  const transport = new SourceTransport({ duration, fps: 25 })
  const film = { currentTime: 0, play: async () => {}, pause: () => {} }
  transport.attach(film as unknown as HTMLMediaElement)
  transport.shuttle(1)
  return { transport, film }
}

test('it stops where the film has gone on to since the last tick, and has the picture of that time drawn', () => {
  const { transport, film } = playing(60)
  film.currentTime = 4.1
  transport.stop()
  expect(transport.getTime()).toBe(4.1)
  // The element is set a thousandth past the transport's time, which itself stays at 4.1.
  expect(film.currentTime).toBeCloseTo(4.101)
})

test('a film whose pictures come later than its sound shows the same one at a time as the timeline', () => {
  const { transport, film } = playing(60)
  const sound = { ...film }
  // Pictures come 0.123 late, so 4.223 in the film is 4.1 for the sound. The other way round,
  // seeking to 1 sets the film to 1 + 0.123 + 0.001.
  transport.place(0.123)
  transport.attachSound(sound as unknown as HTMLMediaElement)
  film.currentTime = 4.223
  vi.advanceTimersByTime(50)
  expect(sound.currentTime).toBeCloseTo(4.1)
  transport.stop()
  expect(transport.getTime()).toBeCloseTo(4.1)
  transport.seek(1)
  expect(film.currentTime).toBeCloseTo(1.124)
  transport.play()
  // At the end the full length counts, not 60 less the delay.
  Object.assign(film, { currentTime: 60, ended: true })
  transport.elementEnded()
  expect(transport.getTime()).toBe(60)
})

test('a light copy that gets ready while its film plays goes on where that was', () => {
  const { transport, film } = playing(60)
  film.currentTime = 20
  vi.advanceTimersByTime(50)
  // Object.assign returns the film itself, now paused at 0 like a newly loaded file. The tick
  // after it must not take that 0 for the time; place then goes back to 20 and plays.
  const copy = Object.assign(film, { paused: true, currentTime: 0, play: vi.fn(async () => {}) })
  vi.advanceTimersByTime(50)
  transport.place()
  expect([transport.getTime(), film.currentTime]).toEqual([20, 20.001])
  expect(copy.play).toHaveBeenCalledOnce()
})

test('a film that could not be read at one place is opened anew for the next', () => {
  const { transport, film } = playing(60)
  const broken = Object.assign(film, { error: {} as MediaError | null, load: () => {} })
  // Loading clears the error and reports back through place, as the monitor does once metadata is
  // there.
  broken.load = () => {
    broken.error = null
    transport.place()
  }
  transport.seek(12)
  expect([broken.error, film.currentTime]).toEqual([null, 12.001])
})

test('a shorter file that takes the place of an open one is shown where it ends', () => {
  const { transport, film } = playing(20)
  transport.seek(15)
  transport.fit(12, 25)
  // At the very end no thousandth is added.
  expect([transport.getTime(), film.currentTime]).toEqual([12, 12])
})

test.each([
  ['a marked stretch stops at its end', 4, 6, undefined, 6],
  ['a place that is looked at again is gone back to', 4, 8, 6, 6],
  ['so is one at the very end', 8, 12, 10, 10],
])('%s', (_, from, to, restsAt, rests) => {
  // The third stretch reaches to 12 in a medium of 10, so it stops at 10. Six seconds in all
  // outlast the longest stretch, which is 4.
  const transport = new SourceTransport({ duration: 10, fps: 25 })
  transport.playRange(from, to, restsAt)
  vi.advanceTimersByTime(1000)
  expect(transport.getTime()).toBeCloseTo(from + 1, 0)
  vi.advanceTimersByTime(5000)
  expect(transport.view.get().rate).toBe(0)
  expect(transport.getTime()).toBeCloseTo(rests, 1)
})

test('who goes elsewhere while a stretch plays goes on there', () => {
  const transport = new SourceTransport({ duration: 60, fps: 25 })
  transport.playRange(4, 8, 6)
  // Seeking drops both the stretch's end at 8 and the return to 6, yet playback goes on.
  transport.seek(20)
  vi.advanceTimersByTime(1000)
  expect(transport.getTime()).toBeCloseTo(21, 0)
})

test('a film that has ended is played backwards from there', () => {
  const { transport, film } = playing(12)
  film.currentTime = 12
  transport.elementEnded()
  expect(transport.view.get()).toEqual({ time: 12, rate: 0 })
  transport.shuttle(-1)
  // An end reported while going backwards must not stop the way back, from 12 to 11.
  transport.elementEnded()
  vi.advanceTimersByTime(1000)
  expect(transport.getTime()).toBeCloseTo(11, 0)
})

test('what a recording has got since it was opened is loaded when somebody goes there', () => {
  const noteChange = vi.fn()
  vi.stubGlobal('zerquillWindow', { noteChange })
  const { transport, film } = playing(12)
  Object.assign(film, { duration: 12, src: 'local-media://%2FVortrag.mp4' })
  transport.fit(20, 25)
  // The element has 12 seconds loaded while the medium now has 20. 5 lies within, 15 asks for the
  // file once, and 18 does not ask again until fit reports more length.
  for (const time of [5, 15, 18]) transport.seek(time)
  expect(noteChange.mock.calls).toEqual([['/Vortrag.mp4']])
  transport.fit(24, 25)
  transport.seek(22)
  expect(noteChange).toHaveBeenCalledTimes(2)
})
