import { INTERPOLATORS, MOST_OVERSHOOT, TAPS } from './truePeak'

/** Seconds before a peak in which the sound gets quieter for it: at once it would crackle. */
export const ATTACK = 0.005
export const RELEASE = 0.1

type Samples = Float32Array<ArrayBuffer>

/** Turns sound down around its peaks, so that none is above a limit. What is quieter stays as it is. */
export class PeakLimiter {
  private readonly ceiling: number
  private readonly attack: number
  private readonly release: number
  /** By how many samples it answers later than it hears. */
  private readonly delay: number
  private held: Samples[]
  /** The gains of the last samples, whose mean is heard. */
  private readonly gains: Float64Array
  private sum: number
  private at = 0
  private gain = 1
  private holds = 0
  private silent: number

  constructor(rate: number, ceilingDb: number, channels = 2) {
    this.ceiling = 10 ** (ceilingDb / 20)
    this.attack = Math.round(rate * ATTACK)
    this.release = 1 - Math.exp(-1 / (rate * RELEASE))
    this.delay = this.attack + TAPS / 2 - 1
    this.held = Array.from({ length: channels }, () => new Float32Array(this.delay))
    this.gains = new Float64Array(this.attack).fill(1)
    this.sum = this.attack
    this.silent = this.delay
  }

  /** Takes the next samples; what comes out lags behind, until `end` gives the rest. */
  push(channels: readonly Float32Array[]): Samples[] {
    const { delay } = this
    const length = channels[0]?.length ?? 0
    const heard = channels.map((samples, side) => {
      const joined = new Float32Array(delay + length)
      joined.set(this.held[side]!)
      joined.set(samples, delay)
      return joined
    })
    const output = heard.map(() => new Float32Array(length))
    for (let i = 0; i < length; i++) {
      const gain = this.gainAfter(this.peakAt(heard, delay + i))
      for (const [side, samples] of output.entries()) samples[i] = heard[side]![i]! * gain
    }
    this.held = heard.map((samples) => samples.slice(length))
    const skipped = Math.min(this.silent, length)
    this.silent -= skipped
    return output.map((samples) => samples.subarray(skipped))
  }

  end(): Samples[] {
    return this.push(this.held.map(() => new Float32Array(this.delay)))
  }

  /** The highest value between the two samples in the middle of the last ones. */
  private peakAt(channels: readonly Float32Array[], newest: number): number {
    let peak = 0
    const first = newest - TAPS + 1
    for (const samples of channels) {
      const size = Math.max(Math.abs(samples[first + 5]!), Math.abs(samples[first + 6]!))
      if (size > peak) peak = size
      if (size * MOST_OVERSHOOT <= this.ceiling) continue
      for (const taps of INTERPOLATORS) {
        let value = 0
        for (let k = 0; k < TAPS; k++) value += taps[k]! * samples[first + k]!
        peak = Math.max(peak, Math.abs(value))
      }
    }
    return peak
  }

  private gainAfter(peak: number): number {
    const wanted = peak > this.ceiling ? this.ceiling / peak : 1
    if (this.holds > 0) this.holds--
    else this.gain += (1 - this.gain) * this.release
    if (wanted <= this.gain) {
      this.gain = wanted
      this.holds = wanted < 1 ? this.attack : 0
    }
    this.sum += this.gain - this.gains[this.at]!
    this.gains[this.at] = this.gain
    this.at = (this.at + 1) % this.attack
    return this.sum / this.attack
  }
}
