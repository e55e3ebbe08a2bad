/*
 * Checks playback, timecode and work area with whole frame numbers, which small helpers turn into
 * seconds and ticks. A fake clock takes the place of the playhead and records where it was sent,
 * so each case can compare both the playing state and the seeks. The cases share a composition of
 * 100 frames at 30 fps, where the end of a range is the first frame no longer in it.
 */
import { describe, expect, test } from 'vitest'
import { frameToTicks, ticksToFrame, ticksToSeconds } from '@/common/time'
import { clampPlayhead, togglePlayback } from './playback'
import { formatGraphicTimecode } from './timecode'
import { workAreaFrom } from './workArea'

const fps = { num: 30, den: 1 }
/**
 * The playhead counts in seconds, while the composition counts in ticks.
 */
const at = (frame: number) => ticksToSeconds(frameToTicks(frame, fps))
const comp = (workArea: [number, number] = [0, 100]) => ({
  fps,
  duration: frameToTicks(100, fps),
  workArea: workArea.map((frame) => frameToTicks(frame, fps)) as [number, number],
})

/**
 * A playhead with just what the tested functions use. A fractional frame such as 1.5 puts it
 * between two frames.
 */
function clock(frame: number, playing = false) {
  let time = at(frame)
  const seeks: number[] = []
  return {
    playing,
    seeks,
    getTime: () => time,
    play() {
      this.playing = true
    },
    pause() {
      this.playing = false
    },
    seek(seconds: number) {
      time = seconds
      // Notes the seek as a frame number. Seconds are floating point and may land just below the
      // start of a frame, so 1000 ticks are added to avoid counting the one before; a frame here
      // is millions of times longer.
      seeks.push(ticksToFrame(Math.round(seconds * 254_016_000_000) + 1000, fps))
    },
  }
}

describe('play and pause', () => {
  test.each([
    ['from the last frame of the work area to its start', 59, [20, 60], [20]],
    ['from the end to the start', 99, [0, 100], [0]],
    ['from anywhere else', 40, [20, 60], []],
  ] as const)('plays %s', (_name, frame, area, seeks) => {
    const playhead = clock(frame)
    togglePlayback(playhead, comp([...area]))
    expect(playhead.playing).toBe(true)
    expect(playhead.seeks).toEqual(seeks)
  })

  // Pausing at frame 1.5 seeks back to 1, the frame on screen. At exactly 7 there is nothing to
  // correct, so no seek is expected.
  test('rests on the frame that shows', () => {
    const between = clock(1.5, true)
    togglePlayback(between, comp())
    expect([between.playing, between.seeks]).toEqual([false, [1]])
    const exact = clock(7, true)
    togglePlayback(exact, comp())
    expect(exact.seeks).toEqual([])
  })
})

test.each([
  ['a playing one stops on the last frame of the work area', 60, true, [59]],
  ['a resting one may stand behind the work area', 80, false, []],
  ['a resting one never stands behind the end', 500, false, [99]],
] as const)('the playhead stays inside: %s', (_name, frame, playing, seeks) => {
  // With the work area from 20 to 60, a playing clock at 60 is stopped and set to 59. A resting
  // one is bounded only by the composition, so 80 stays and 500 becomes 99.
  const playhead = clock(frame, playing)
  clampPlayhead(playhead, comp([20, 60]))
  expect([playhead.playing, playhead.seeks]).toEqual([false, seeks])
})

/**
 * At this rate timecode drops the labels 00 and 01 at each minute except every tenth. Frame 1800
 * therefore reads ;02, and after ten minutes 18 labels are gone: 18000 - 18 = 17982.
 */
const ntsc = { num: 30_000, den: 1001 }

test.each([
  [0, fps, '00:00:00:00'],
  [3601 * 25, { num: 25, den: 1 }, '01:00:01:00'],
  [1800, ntsc, '00:01:00;02'],
  [17_982, ntsc, '00:10:00;00'],
] as const)('frame %s reads %s', (frame, rate, text) => {
  expect(formatGraphicTimecode(frameToTicks(frame, rate), rate)).toBe(text)
})

// The end lies one past the chosen frame, so setting it at 30 gives 31. If the new edge would pass
// the other one, the other moves to the composition's limit: a start at 80 with an end of 60 gives
// 80 to 100, and an end at 10 with a start of 20 gives 0 to 11.
describe('the work area', () => {
  const frames = (area: readonly number[]) => area.map((ticks) => ticksToFrame(ticks, fps))
  test.each([
    ['start', 30, [20, 60], [30, 60]],
    ['end', 30, [20, 60], [20, 31]],
    ['start', 80, [20, 60], [80, 100]],
    ['end', 10, [20, 60], [0, 11]],
    ['end', 99, [0, 60], [0, 100]],
  ] as const)('%s at frame %s of %j', (side, frame, area, result) => {
    expect(frames(workAreaFrom(comp([...area]), side, frameToTicks(frame, fps)))).toEqual(result)
  })
})
