import { describe, expect, test } from 'vitest'
import {
  clock,
  formatSamples,
  formatTimecode,
  formatTimeDisplay,
  frameToTicks,
  parseTimecode,
  parseTimeInput,
  parseTypedTime,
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
    expect(ticksToFrame(-1, thirty)).toBe(-1)
    expect(frameToTicks(-1, thirty)).toBe(-8_467_200_000)
    expect(frameToTicks(2.5, thirty)).toBe(21_168_000_000)
    expect(ticksToFrame(frameToTicks(100_000, ntsc), ntsc)).toBe(100_000)
  })

  test('a time next to a boundary snaps to it, others fall back to their frame', () => {
    expect(snapTicksToFrame(4_237_833_600, ntsc)).toBe(8_475_667_200)
    expect(snapTicksToFrame(4_237_833_599, ntsc)).toBe(0)
    expect(quantizeTicks(8_475_666_200, ntsc)).toBe(8_475_667_200)
    expect(quantizeTicks(8_475_666_199, ntsc)).toBe(0)
  })
})

describe('timecode', () => {
  test('minutes and seconds are whole, never less than none and not wrapped into hours', () => {
    expect([74.6, -3, 4500].map((seconds) => clock(seconds))).toEqual(['1:15', '0:00', '75:00'])
  })

  test.each([
    [3661.5, 30, '01:01:01:15'],
    [1 / 3, 29.97, '00:00:00:09'],
    [4.1, 30, '00:00:04:03'],
    [59.999, undefined, '00:00:59.99'],
    [-0.25, undefined, '-00:00:00.25'],
    [360_000, 25, '100:00:00:00'],
  ])('%s s at %s fps reads %s', (seconds, fps, text) => {
    expect(formatTimecode(seconds, fps)).toBe(text)
  })

  test('every frame time shows its own frame number', () => {
    for (const fps of [24, 25, 30, 50, 60])
      for (let frame = 0; frame < fps * 90; frame++)
        expect(Number(formatTimecode(frame / fps, fps).slice(-2))).toBe(frame % fps)
  })

  test.each([
    [60, 29.97, 'dropFrame', '00:00:59;28'],
    [1800 / 29.97, 29.97, 'dropFrame', '00:01:00;02'],
    [600, 29.97, 'dropFrame', '00:10:00;00'],
    [3600, 29.97, 'dropFrame', '01:00:00;00'],
    [1.5, 25, 'dropFrame', '00:00:01:12'],
    [-1.5, 30, 'frames', '45'],
    [-1.5, 30, 'seconds', '-1.500s'],
  ] as const)('%s s at %s fps as %s reads %s', (seconds, fps, format, text) => {
    expect(formatTimeDisplay(seconds, fps, format)).toBe(text)
  })

  test('sample counts are grouped', () => {
    expect(formatSamples(1.5)).toBe('72,000 smp')
    expect(formatSamples(-0.5, 44_100)).toBe('-22,050 smp')
  })

  test.each([
    ['00:01:00:15', 60.5],
    ['1:30', 0],
    ['-00:00:02.25', -2.25],
    ['00:00:01.5', 1.05],
    ['01.5', 0.05],
  ])('the timecode %s means %s s', (text, seconds) => {
    expect(parseTimecode(text, 30)).toBeCloseTo(seconds, 9)
  })

  test.each([
    ['48f', 24, 2],
    ['12 FR', 30, 0.4],
    ['-2.5', 30, -2.5],
    ['00:00:01:15', 30, 1.5],
    ['', 30, null],
    ['abc', 30, null],
    ['10f', 0, null],
  ])('typing "%s" at %s fps gives %s', (text, fps, seconds) => {
    expect(parseTimeInput(text, fps)).toBe(seconds)
  })

  test.each([
    ['1:30', 90],
    ['01:30.500', 90.5],
    ['1:30,5', 90.5],
    ['11,2', 11.2],
    ['-0:02', -2],
    ['0:16:15', 16.5],
    ['1:02:03.25', 3723.25],
    ['00:00:01:15', 1.5],
    ['48f', 1.6],
    ['00:01:00;02', 60],
    ['-00:00:10;12', -10.4],
  ])('"%s" in a field leads to %s s', (text, seconds) => {
    expect(parseTypedTime(text, 30)).toBe(seconds)
  })

  test.each([23.976, 24000 / 1001, 25, 30000 / 1001, 60000 / 1001])(
    'at %s fps, a typed timecode leads to the frame that shows it',
    (fps) => {
      for (let frame = 0; frame < 5000; frame += 7) {
        const typed = parseTypedTime(formatTimecode(frame / fps, fps), fps)!
        expect(Math.round(typed * fps)).toBe(frame)
      }
    },
  )
})
