import { spawnSync } from 'node:child_process'
import { describe, expect, test } from 'vitest'
import { gatedLoudness, LoudnessMeter, measureLoudness } from './meter'

const RATE = 48_000
const tone = (seconds: number, peak = 0.5, hertz = 1000) =>
  Float32Array.from({ length: RATE * seconds }, (_, i) => peak * Math.sin((2 * Math.PI * hertz * i) / RATE))

describe('loudness', () => {
  test('of a tone of 1 kHz with peak 0.5 is the textbook value', () => {
    const both = measureLoudness([tone(5), tone(5)], RATE)
    expect(both.integrated).toBeCloseTo(-6.01, 1)
    expect(both.truePeakDb).toBeCloseTo(-6.02, 1)
    expect(measureLoudness([tone(5), new Float32Array(RATE * 5)], RATE).integrated).toBeCloseTo(-9.02, 1)
  })

  test('agrees with another meter on a programme with loud, quiet and silent parts', () => {
    const parts = [tone(4, 0.5, 440), tone(4, 0.05, 90), new Float32Array(RATE * 2), tone(4, 0.3, 3000)]
    const left = new Float32Array(parts.reduce((sum, part) => sum + part.length, 0))
    let at = 0
    for (const part of parts) {
      left.set(part, at)
      at += part.length
    }
    const interleaved = new Float32Array(left.length * 2)
    left.forEach((value, i) => {
      interleaved[2 * i] = value
      interleaved[2 * i + 1] = value * 0.7
    })
    const filter = 'ebur128=metadata=1,ametadata=print:key=lavfi.r128.I:file=-'
    const format = ['-f', 'f32le', '-ar', String(RATE), '-ac', '2']
    const { stdout } = spawnSync(
      'ffmpeg',
      ['-v', 'error', ...format, '-i', 'pipe:0', '-af', filter, '-f', 'null', '/dev/null'],
      { input: Buffer.from(interleaved.buffer), encoding: 'utf8', maxBuffer: 1e8 },
    )
    const theirs = Number(stdout.trim().split('=').at(-1))
    const ours = measureLoudness([left, left.map((value) => value * 0.7)], RATE)
    expect(Math.abs(ours.integrated - theirs)).toBeLessThan(0.05)
  })

  test('needs 400 ms of sound, and 3 s for the loudest passage', () => {
    const meter = new LoudnessMeter(RATE)
    meter.push([tone(0.3), tone(0.3)])
    expect([meter.momentary, meter.shortTerm, meter.integrated]).toEqual([-Infinity, -Infinity, -Infinity])
    meter.push([tone(0.1), tone(0.1)])
    expect(meter.momentary).toBe(meter.shortTerm)
    expect(measureLoudness([tone(2)], RATE).shortTermMax).toBe(-Infinity)
    expect(gatedLoudness([])).toBe(-Infinity)
  })
})
