/*
 * Checks the shifter on one-second sounds made from formulas: that pitch lands where it should,
 * that loudness holds, and that the delay is the one announced. Each run gets a fresh shifter, and
 * measurements of pitch and loudness skip the first quarter second, in which the delayed output
 * starts and its gain settles.
 */
import { expect, test } from 'vitest'
import { PITCH_DELAY, PitchShifter } from './shifter'

const RATE = 48_000
const wave = (at: (second: number) => number) => Float32Array.from({ length: RATE }, (_, i) => at(i / RATE))
const tone = (frequency: number) => wave((second) => 0.5 * Math.sin(2 * Math.PI * frequency * second))
/**
 * A root of the sum, not of the mean, so only sounds of equal length can be compared.
 */
const loudness = (samples: Float32Array) =>
  Math.sqrt(samples.subarray(RATE / 4).reduce((sum, sample) => sum + sample ** 2, 0))

function shifted(input: Float32Array, semitones: number): Float32Array {
  const shifter = new PitchShifter(semitones)
  const output = new Float32Array(input.length)
  // In blocks, as the audio thread asks.
  for (let at = 0; at < input.length; at += 128)
    shifter.process(input.subarray(at, at + 128), output.subarray(at, at + 128))
  return output
}

test.each([
  [12, 880],
  [-12, 220],
  [7, 659.3],
])('%s semitones bring 440 Hz to %s Hz, as loud as before', (semitones, frequency) => {
  const steady = shifted(tone(440), semitones).subarray(RATE / 4)
  const rises = [...steady.keys()].filter((i) => i > 0 && steady[i - 1]! < 0 && steady[i]! >= 0)
  // Rising zero crossings bound whole periods: at 880 Hz about 660 of them span 659 periods in
  // some 35945 samples.
  const pitch = ((rises.length - 1) / (rises.at(-1)! - rises[0]!)) * RATE
  expect(Math.abs(pitch / frequency - 1)).toBeLessThan(0.01)
  // A sine of peak 0.5 has an effective level of 0.354, from which the result may stray by a
  // tenth.
  const power = steady.reduce((sum, sample) => sum + sample ** 2, 0) / steady.length
  expect(Math.abs(Math.sqrt(power) / (0.5 / Math.SQRT2) - 1)).toBeLessThan(0.1)
})

/** With its overtones, and 2 % up and down. */
const trumpet = wave((second) =>
  [1, 2, 3, 4, 5, 6].reduce((sum, times) => {
    const turns = 466 * (second - (0.02 * Math.cos(35 * second)) / 35)
    return sum + 0.1 * Math.sin(2 * Math.PI * times * turns)
  }, 0),
)
/**
 * The phase leaps thousands of turns between samples, which gives noise that is the same on every
 * run.
 */
const applause = wave((second) => 0.3 * Math.sin(1e9 * (second + 1) ** 2))

test.each([
  ['a trumpet', trumpet, 12],
  ['a trumpet', trumpet, -12],
  ['applause', applause, 7],
])('%s stays as loud when it is shifted', (_, input, semitones) => {
  // One digit means a deviation below 0.05.
  expect(loudness(shifted(input, semitones)) / loudness(input)).toBeCloseTo(1, 1)
})

test('a click comes out as late as the shifter says', () => {
  // Zero semitones still pass through the whole transform here, and the input leaves room for the
  // click at 7047.
  const input = new Float32Array(3 * 4096)
  input[5000] = 1
  const output = shifted(input, 0)
  const loudest = output.reduce((best, value, i) => (Math.abs(value) > Math.abs(output[best]!) ? i : best), 0)
  expect(loudest).toBe(5000 + PITCH_DELAY)
  expect(output[loudest]).toBeCloseTo(1, 2)
})
