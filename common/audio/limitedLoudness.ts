import { mean } from '@/common/basics'
import { ATTACK, RELEASE } from './limiter'
import { gatedLoudness, LoudnessMeter } from './meter'

/** Steps of a block of the meter, each as long as a limiter takes to answer a peak. */
const STEPS = Math.round(0.1 / ATTACK)
const RISE = 1 - Math.exp(-ATTACK / RELEASE)
/** Decibels by which sound is raised to make up for what a limiter takes; more would leave nothing but noise of it. */
const MOST = 12

/** Hears a sound once, and tells with which gain it has a loudness behind a limiter. */
export class LimitedLoudness {
  readonly meter: LoudnessMeter
  private readonly blocks: { power: number; peaks: Float32Array; powers: Float32Array }[] = []

  constructor(rate: number) {
    this.meter = new LoudnessMeter(rate, 2)
  }

  push(channels: readonly Float32Array[]): void {
    const { subLen } = this.meter
    for (let from = 0; from < channels[0]!.length; from += subLen) {
      const heard = channels.map((samples) => samples.subarray(from, from + subLen))
      const [peaks, powers] = [new Float32Array(STEPS), new Float32Array(STEPS)]
      for (const samples of heard)
        for (const [i, sample] of samples.entries()) {
          const step = Math.floor((i * STEPS) / subLen)
          peaks[step] = Math.max(peaks[step]!, Math.abs(sample))
          powers[step]! += sample * sample
        }
      this.meter.push(heard)
      this.blocks.push({ power: this.meter.recent.at(-1) ?? 0, peaks, powers })
    }
  }

  /** What a limiter at a ceiling leaves of the sound, raised by some decibels. */
  private behind(decibels: number, ceilingDb: number): number {
    const ceiling = 10 ** ((ceilingDb - decibels) / 20)
    let gain = 1
    const left = this.blocks.map(({ power, peaks, powers }) => {
      let [before, after] = [1e-20, 1e-20]
      for (const [step, peak] of peaks.entries()) {
        gain = Math.min(gain + (1 - gain) * RISE, ceiling / Math.max(ceiling, peak))
        before += powers[step]!
        after += powers[step]! * gain * gain
      }
      return (power * after) / before
    })
    return decibels + gatedLoudness(left.slice(3).map((_, i) => mean(left.slice(i, i + 4))))
  }

  /** Decibels that bring the sound to a loudness; `isLimited` where its peaks would be above the ceiling then. */
  gainFor(loudness: number, ceilingDb: number): { decibels: number; isLimited: boolean } {
    const { integrated, truePeakDb } = this.meter
    let decibels = Number.isFinite(integrated) ? loudness - integrated : 0
    const isLimited = truePeakDb + decibels > ceilingDb
    const most = decibels + MOST
    for (let step = MOST / 2; isLimited && step > 0.02; step /= 2)
      if (decibels + step <= most && this.behind(decibels + step, ceilingDb) < loudness) decibels += step
    return { decibels, isLimited }
  }
}
