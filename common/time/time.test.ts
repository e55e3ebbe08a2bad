/*
 * Pins the conversions between seconds, ticks, frame numbers and typed text at their edges. Tick
 * cases use whole numbers, so a result that is off by one tick fails. Timecode cases go from
 * seconds to text and from text to seconds, and a sweep then joins both directions.
 */
import { describe, expect, test } from 'vitest'
import {
  clock,
  formatSamples,
  formatTimecode,
  frameToTicks,
  parseTimecode,
  parseTimeInput,
  preciseTime,
  quantizeTicks,
  snapTicksToFrame,
  ticksToFrame,
} from '.'

const ntsc = { num: 30000, den: 1001 }
const thirty = { num: 30, den: 1 }

describe('ticks', () => {
  test('frames and ticks convert exactly, also before zero and far out', () => {
    expect(frameToTicks(1, ntsc)).toBe(8_475_667_200)
    expect(ticksToFrame(8_475_667_199, ntsc)).toBe(0)
    expect(ticksToFrame(8_475_667_200, ntsc)).toBe(1)
    // Rounds down, not towards zero: cutting off the fraction would give 0 and make the frame
    // around zero twice as long.
    expect(ticksToFrame(-1, thirty)).toBe(-1)
    expect(frameToTicks(-1, thirty)).toBe(-8_467_200_000)
    // Half frames can't become a BigInt and take the floating-point path.
    expect(frameToTicks(2.5, thirty)).toBe(21_168_000_000)
    expect(ticksToFrame(frameToTicks(100_000, ntsc), ntsc)).toBe(100_000)
  })

  test('a time next to a boundary snaps to it, others fall back to their frame', () => {
    // Exactly half of 8,475,667,200: a tie goes to the later frame.
    expect(snapTicksToFrame(4_237_833_600, ntsc)).toBe(8_475_667_200)
    expect(snapTicksToFrame(4_237_833_599, ntsc)).toBe(0)
    // 1000 ticks short is still within the tolerance; with 1001 the time falls back to frame 0.
    expect(quantizeTicks(8_475_666_200, ntsc)).toBe(8_475_667_200)
    expect(quantizeTicks(8_475_666_199, ntsc)).toBe(0)
  })
})

describe('timecode', () => {
  test('minutes and seconds are whole, never less than none and not wrapped into hours', () => {
    expect([74.6, -3, 4500].map((seconds) => clock(seconds))).toEqual(['1:15', '0:00', '75:00'])
  })

  // 4.1 * 30 comes out a hair below 123, so without the tolerance it would read :02. At 29.97,
  // picture 1800 is labelled 1802, hence ;02, while the tenth minute drops nothing.
  test.each([
    [3661.5, 30, '01:01:01:15'],
    [4.1, 30, '00:00:04:03'],
    [-0.25, 24, '-00:00:00:06'],
    [360_000, 25, '100:00:00:00'],
    // As every other program counts them: 24 pictures make a second here, which lasts a little longer than one.
    [5405.4, 23.976, '01:30:00:00'],
    [1 / 3, 29.97, '00:00:00;09'],
    [60, 29.97, '00:00:59;28'],
    [1800 / 29.97, 29.97, '00:01:00;02'],
    [600, 29.97, '00:10:00;00'],
    [3600, 59.94, '01:00:00;00'],
  ])('%s s at %s fps reads %s', (seconds, fps, text) => {
    expect(formatTimecode(seconds, fps)).toBe(text)
  })

  test('every frame time shows its own frame number', () => {
    for (const fps of [24, 25, 30, 50, 60])
      for (let frame = 0; frame < fps * 90; frame++)
        expect(Number(formatTimecode(frame / fps, fps).slice(-2))).toBe(frame % fps)
  })

  test('sample counts are grouped', () => {
    expect(formatSamples(1.5)).toBe('72,000 smp')
    expect(formatSamples(-0.5, 44_100)).toBe('-22,050 smp')
  })

  // "0:16:15" gets a leading "0:" and so ends in frames: 16 + 15 / 30 = 16.5.
  test.each([
    ['1:30', 90],
    ['01:30.500', 90.5],
    ['1:30,5', 90.5],
    ['11,2', 11.2],
    ['-2.5', -2.5],
    ['-0:02', -2],
    ['0:16:15', 16.5],
    ['1:02:03.25', 3723.25],
    ['00:00:01:15', 1.5],
    ['48f', 1.6],
    ['12 FR', 0.4],
    ['-00:00:10;12', -10.4],
    ['', null],
    ['abc', null],
  ])('"%s" in a field leads to %s s', (text, seconds) => {
    expect(parseTimeInput(text, 30)).toBe(seconds)
  })

  test('three groups without a field are hours, minutes and seconds', () => {
    expect(parseTimecode('1:30:00', 25)).toBe(5400)
    // 5400 counted seconds are 129,600 pictures, and 129,600 / 23.976 is about 5405.405.
    expect(parseTimecode('1:30:00', 23.976)).toBeCloseTo(5405.4, 1)
  })

  test('a minute whose first numbers are dropped begins with the next one', () => {
    expect(formatTimecode(parseTimecode('1:00', 29.97)!, 29.97)).toBe('00:01:00;02')
  })

  test.each([12.5, 23.976, 24000 / 1001, 25, 29.97, 30000 / 1001, 60000 / 1001])(
    'at %s fps, a typed timecode leads to the frame that shows it, also after hours',
    (fps) => {
      // Steps grow with the frame number. Formatting counts 29.97 as 30000/1001, about a millionth
      // more, which by 500,000 frames adds half a picture; a whole one would change the label.
      for (let frame = 0; frame < 500_000; frame += 1 + (frame >> 6)) {
        const typed = parseTimeInput(formatTimecode(frame / fps, fps), fps)!
        expect(Math.round(typed * fps)).toBe(frame)
      }
    },
  )
})

// 59.97 is rounded to 600 tenths before minutes are split off, so it can't read 0:60.0.
test.each([
  [75.25, '1:15.3'],
  [5, '0:05.0'],
  [59.97, '1:00.0'],
])('%s s read %s', (seconds, text) => {
  expect(preciseTime(seconds)).toBe(text)
})
