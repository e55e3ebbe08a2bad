/*
 * Sums the overtones of a waveform into a table of one period when a source is made, then answers
 * each read from that table. A sample's place follows from its absolute frame number alone, so
 * reads need no order and neighbouring stretches join without a click. Both sides share one array,
 * so writing to one changes the other.
 */
import type { ToneParams } from '@/common/project'
import type { SampleSource } from './samples'

/** Strength of the n-th overtone of each waveform. */
const OVERTONES: Record<NonNullable<ToneParams['waveform']>, (n: number) => number> = {
  sine: (n) => (n === 1 ? 1 : 0),
  square: (n) => (n % 2 ? 4 / (Math.PI * n) : 0),
  sawtooth: (n) => ((n % 2 ? 1 : -1) * 2) / (Math.PI * n),
  triangle: (n) => (n % 2 ? ((n % 4 === 1 ? 1 : -1) * 8) / (Math.PI * n) ** 2 : 0),
}
const TABLE_SIZE = 4096
const MOST_OVERTONES = 512

/** One period, without overtones that the sample rate can't hold. */
function periodOf(waveform: ToneParams['waveform'], frequency: number, rate: number): Float32Array {
  const strength = OVERTONES[waveform ?? 'sine'] ?? OVERTONES.sine
  const period = new Float32Array(TABLE_SIZE + 1)
  // At 48000 and 440 Hz this is 54; a frequency above half the rate leaves none, and the tone is
  // silent.
  const highest = Math.min(MOST_OVERTONES, Math.floor(rate / 2 / frequency))
  for (let n = 1; n <= highest; n++) {
    const amplitude = strength(n)
    if (!amplitude) continue
    for (let i = 0; i <= TABLE_SIZE; i++)
      period[i]! += amplitude * Math.sin((2 * Math.PI * n * i) / TABLE_SIZE)
  }
  return period
}

export function toneSource(params: ToneParams | undefined, rate: number): SampleSource {
  const frequency = params?.frequency ?? 440
  const amplitude = params?.amplitude ?? 0.5
  const period = periodOf(params?.waveform, frequency, rate)
  return {
    rate,
    async read(first, frames) {
      const samples = Float32Array.from({ length: frames }, (_, i) => {
        // Frame 100 of 440 Hz at 48000 lies at 3754.67, two thirds of the way from entry 3754 to
        // 3755. The table's extra last entry serves place 4095 and beyond.
        const place = ((((first + i) * frequency) / rate) % 1) * TABLE_SIZE
        const low = Math.floor(place)
        return first + i < 0
          ? 0
          : amplitude * (period[low]! + (period[low + 1]! - period[low]!) * (place - low))
      })
      return [samples, samples]
    },
  }
}
