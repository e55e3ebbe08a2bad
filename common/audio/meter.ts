import { mean } from '@/common/basics'
import { INTERPOLATORS, MOST_OVERSHOOT, TAPS } from './truePeak'

interface Coefficients {
  b0: number
  b1: number
  b2: number
  a1: number
  a2: number
}

/** The two filters that make a meter hear like people do (ITU-R BS.1770), for any sample rate. */
function kWeightingCoefficients(sampleRate: number): { shelf: Coefficients; highpass: Coefficients } {
  const stage = (frequency: number, q: number) => {
    const k = Math.tan((Math.PI * frequency) / sampleRate)
    const a0 = 1 + k / q + k * k
    return { k, q, a0, a1: (2 * (k * k - 1)) / a0, a2: (1 - k / q + k * k) / a0 }
  }
  const high = stage(1681.974450955533, 0.7071752369554196)
  const gain = 10 ** (3.999843853973347 / 20)
  const mid = gain ** 0.4996667741545416
  const low = stage(38.13547087602444, 0.5003270373238773)
  return {
    shelf: {
      b0: (gain + (mid * high.k) / high.q + high.k * high.k) / high.a0,
      b1: (2 * (high.k * high.k - gain)) / high.a0,
      b2: (gain - (mid * high.k) / high.q + high.k * high.k) / high.a0,
      a1: high.a1,
      a2: high.a2,
    },
    highpass: { b0: 1, b1: -2, b2: 1, a1: low.a1, a2: low.a2 },
  }
}

/** How much each channel counts; the bass channel of 5.1 does not. */
function channelWeights(count: number): number[] {
  if (count === 5) return [1, 1, 1, 1.41, 1.41]
  return count === 6 ? [1, 1, 1, 0, 1.41, 1.41] : new Array(count).fill(1)
}

const OFFSET = -0.691

const powerToLufs = (power: number) =>
  power > 0 ? OFFSET + 10 * Math.log10(power) : Number.NEGATIVE_INFINITY

const lufsToPower = (lufs: number) => 10 ** ((lufs - OFFSET) / 10)

const ABSOLUTE_GATE = lufsToPower(-70)

/** Loudness of a programme: silence and much quieter passages don't count. */
export function gatedLoudness(blocks: readonly number[]): number {
  const audible = blocks.filter((power) => power > ABSOLUTE_GATE)
  if (!audible.length) return Number.NEGATIVE_INFINITY
  const relative = lufsToPower(powerToLufs(mean(audible)) - 10)
  const gated = audible.filter((power) => power > Math.max(ABSOLUTE_GATE, relative))
  return gated.length ? powerToLufs(mean(gated)) : Number.NEGATIVE_INFINITY
}

const MOMENTARY_BLOCKS = 4
const SHORT_TERM_BLOCKS = 30

type Samples = ArrayLike<number>

/** Measures loudness and true peak of a stream, chunk by chunk. */
export class LoudnessMeter {
  readonly sampleRate: number
  readonly channelCount: number
  readonly measureTruePeak: boolean
  readonly subLen: number
  private readonly weights: number[]
  private readonly filters: Coefficients[]
  /** Per channel and filter the last two inputs and outputs. */
  private state = new Float64Array(0)
  private sums = new Float64Array(0)
  private rings: Float64Array[] = []
  private ringAt = 0
  private peak = 0
  /** Per channel: for how many samples more a new peak is possible. */
  private isNear: number[] = []
  private count = 0
  /** Powers of the last 3 s in steps of 100 ms. */
  recent: number[] = []
  private blockPowers: number[] = []

  constructor(sampleRate: number, channelCount = 2, { truePeak = true } = {}) {
    this.sampleRate = sampleRate
    this.channelCount = channelCount
    this.measureTruePeak = truePeak
    this.subLen = Math.max(1, Math.round(sampleRate * 0.1))
    this.weights = channelWeights(channelCount)
    const { shelf, highpass } = kWeightingCoefficients(sampleRate)
    this.filters = [shelf, highpass]
    this.reset()
  }

  reset() {
    this.state = new Float64Array(this.channelCount * 8)
    this.sums = new Float64Array(this.channelCount)
    this.rings = Array.from({ length: this.channelCount }, () => new Float64Array(TAPS))
    this.ringAt = 0
    this.isNear = Array(this.channelCount).fill(0)
    this.peak = 0
    this.count = 0
    this.recent = []
    this.blockPowers = []
  }

  /** One list of samples for each channel, all equally long. */
  push(channels: readonly (Samples | null | undefined)[]) {
    const count = Math.min(this.channelCount, channels.length)
    const length = Math.max(0, ...channels.slice(0, count).map((samples) => samples?.length ?? 0))
    for (let i = 0; i < length; i++) {
      for (let channel = 0; channel < count; channel++) {
        const samples = channels[channel]
        if (samples) this.hear(channel, samples[i] || 0)
      }
      if (this.measureTruePeak) this.ringAt = (this.ringAt + 1) % TAPS
      if (++this.count >= this.subLen) this.closeBlock()
    }
  }

  private hear(channel: number, sample: number) {
    const { state } = this
    let value = sample
    for (let stage = 0; stage < 2; stage++) {
      const { b0, b1, b2, a1, a2 } = this.filters[stage]!
      const at = channel * 8 + stage * 4
      const output =
        b0 * value + b1 * state[at]! + b2 * state[at + 1]! - a1 * state[at + 2]! - a2 * state[at + 3]!
      state[at + 1] = state[at]!
      state[at] = value
      state[at + 3] = state[at + 2]!
      state[at + 2] = output
      value = output
    }
    this.sums[channel]! += value * value
    if (this.measureTruePeak) this.trackPeak(channel, sample)
  }

  private trackPeak(channel: number, sample: number) {
    const ring = this.rings[channel]!
    ring[this.ringAt] = sample
    const size = Math.abs(sample)
    // Most samples are far below the peak, and looking between them is the dearest part by far.
    if (size * MOST_OVERSHOOT > this.peak) this.isNear[channel] = TAPS
    else if (this.isNear[channel]! > 0) this.isNear[channel]!--
    if (!this.isNear[channel]) return
    this.peak = Math.max(this.peak, size)
    for (const taps of INTERPOLATORS) {
      let value = 0
      for (let k = 0, at = this.ringAt + 1; k < TAPS; k++, at++) value += taps[k]! * ring[at % TAPS]!
      if (value > this.peak || -value > this.peak) this.peak = Math.abs(value)
    }
  }

  private closeBlock() {
    let power = 0
    for (let channel = 0; channel < this.channelCount; channel++)
      power += this.weights[channel]! * (this.sums[channel]! / this.subLen)
    this.sums.fill(0)
    this.count = 0
    this.recent.push(power)
    if (this.recent.length > SHORT_TERM_BLOCKS) this.recent.shift()
    if (this.recent.length >= MOMENTARY_BLOCKS)
      this.blockPowers.push(mean(this.recent.slice(-MOMENTARY_BLOCKS)))
  }

  private over(blocks: number) {
    if (this.recent.length < MOMENTARY_BLOCKS) return Number.NEGATIVE_INFINITY
    return powerToLufs(mean(this.recent.slice(-blocks)))
  }

  /** LUFS over the last 400 ms. */
  get momentary() {
    return this.over(MOMENTARY_BLOCKS)
  }

  /** LUFS over the last 3 s. */
  get shortTerm() {
    return this.over(SHORT_TERM_BLOCKS)
  }

  /** LUFS since the last reset. */
  get integrated() {
    return gatedLoudness(this.blockPowers)
  }

  get truePeakDb() {
    return this.peak > 0 ? 20 * Math.log10(this.peak) : Number.NEGATIVE_INFINITY
  }
}

interface Loudness {
  integrated: number
  /** Null when it was not measured. */
  truePeakDb: number | null
  /** Minus infinity for less than 3 s of sound. */
  shortTermMax: number
}

export function measureLoudness(
  channels: readonly Float32Array[],
  sampleRate: number,
  { truePeak = true } = {},
): Loudness {
  const meter = new LoudnessMeter(sampleRate, channels.length, { truePeak })
  const length = Math.max(0, ...channels.map((samples) => samples.length))
  let shortTermMax = Number.NEGATIVE_INFINITY
  for (let at = 0; at < length; at += meter.subLen) {
    meter.push(channels.map((samples) => samples.subarray(at, at + meter.subLen)))
    if (meter.recent.length === SHORT_TERM_BLOCKS) shortTermMax = Math.max(shortTermMax, meter.shortTerm)
  }
  return { integrated: meter.integrated, truePeakDb: truePeak ? meter.truePeakDb : null, shortTermMax }
}
