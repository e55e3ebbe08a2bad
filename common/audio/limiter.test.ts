import { expect, test } from 'vitest'
import { LimitedLoudness } from './limitedLoudness'
import { PeakLimiter } from './limiter'
import { measureLoudness } from './meter'
import { applyGain } from './normalize'

const RATE = 48_000

/** Like a voice: quiet stretches between short loud ones, with much in the highest notes. */
const voice = (phase: number) =>
  Float32Array.from({ length: 8 * RATE }, (_, i) => {
    const time = i / RATE
    const loud = 0.13 + 0.77 * Math.max(0, Math.sin(2 * Math.PI * 1.7 * time)) ** 900
    return (
      loud * (0.7 * Math.sin(2 * Math.PI * 220 * time + phase) + 0.3 * Math.sin(2 * Math.PI * 11_000 * time))
    )
  })

function limited(channels: Float32Array[], ceilingDb: number, chunk: number) {
  const limiter = new PeakLimiter(RATE, ceilingDb)
  const parts: Float32Array[][] = []
  for (let at = 0; at < channels[0]!.length; at += chunk)
    parts.push(limiter.push(channels.map((samples) => samples.subarray(at, at + chunk))))
  parts.push(limiter.end())
  return [0, 1].map((side) => Float32Array.from(parts.flatMap((part) => [...part[side]!])))
}

const furthest = (one: Float32Array[], other: Float32Array[]) =>
  one.reduce(
    (most, samples, side) =>
      samples.reduce((more, sample, i) => Math.max(more, Math.abs(sample - other[side]![i]!)), most),
    0,
  )

test('a voice gets as loud as it should, however high its peaks are, and no peak is above the limit', () => {
  const channels = [voice(0), voice(1)]
  const before = measureLoudness(channels, RATE)
  const gain = -14 - before.integrated
  expect(before.truePeakDb! + gain).toBeGreaterThan(3)
  applyGain(channels, gain)
  const after = limited(channels, -1, 10_000)
  const { integrated, truePeakDb } = measureLoudness(after, RATE)
  expect(truePeakDb).toBeLessThan(-0.95)
  expect(Math.abs(integrated + 14)).toBeLessThan(2)
  expect(after.map(({ length }) => length)).toEqual([8 * RATE, 8 * RATE])
  expect(furthest(limited(channels, -1, 777), after)).toBe(0)
})

/** A beat on 1 and 3 that is hard against what plays between. */
const drums = Float32Array.from({ length: 8 * RATE }, (_, i) => {
  const since = (i / RATE) % 0.5
  return (
    0.9 * Math.exp(-since * 60) * Math.sin(400 * since) + 0.05 * Math.sin(i / 9) + 0.03 * Math.sin(i / 31)
  )
})

test.each([
  ['a song with hard drums', [drums, drums]],
  ['a voice', [voice(0), voice(1)]],
])('%s is as loud behind the limiter as wanted', (_, channels) => {
  const heard = new LimitedLoudness(RATE)
  heard.push(channels)
  const { decibels, isLimited } = heard.gainFor(-14, -1)
  expect(isLimited).toBe(true)
  const raised = channels.map((samples) => samples.slice())
  applyGain(raised, decibels)
  const { integrated, truePeakDb } = measureLoudness(limited(raised, -1, 10_000), RATE)
  expect(Math.abs(integrated + 14)).toBeLessThan(0.3)
  expect(truePeakDb).toBeLessThan(-0.95)
})

test('sound below the limit stays as it is, to the sample', () => {
  const channels = [voice(0), voice(1)]
  expect(furthest(limited(channels, 0, 5000), channels)).toBe(0)
})
