import { fft } from '@/common/audio/fft'

const SIZE = 2048
const HOP = 512
const HALF = SIZE / 2
const TURN = 2 * Math.PI
/** Samples by which shifted sound comes late. */
export const PITCH_DELAY = SIZE - 1

const window = Float32Array.from({ length: SIZE }, (_, i) => 0.5 * (1 - Math.cos((TURN * i) / SIZE)))

/** Four squared windows that overlap add up to this, and a transform there and back to its size. */
const SUM = 1.5 * SIZE
/** Part by which each sample counts for how loud it is at the moment: about 50 ms do. */
const FRESH = 1 / 2400
/** Twice as loud at most. */
const MOST_GAIN = 2
/** A peak is stronger than this many neighbours on each side. */
const NEIGHBOURS = 2

/** Moves the pitch of one channel without changing how long it lasts. Runs on the audio thread: nothing is allocated later. */
export class PitchShifter {
  readonly factor: number
  private readonly input = new Float32Array(SIZE)
  private readonly output = new Float32Array(2 * SIZE)
  private real = new Float64Array(SIZE)
  private imaginary = new Float64Array(SIZE)
  /** The spectrum one hop ago. */
  private lastReal = new Float64Array(SIZE)
  private lastImaginary = new Float64Array(SIZE)
  private readonly power = new Float32Array(HALF + 1)
  /** By how much each frequency is turned against its source by now. */
  private readonly turned = new Float32Array(HALF + 1)
  private readonly peaks = new Uint16Array(HALF + 1)
  private readonly shiftedReal = new Float64Array(SIZE)
  private readonly shiftedImaginary = new Float64Array(SIZE)
  private writeAt = 0
  private readAt = 0
  /** Each frame begins at the sample that is read next: all that overlap there are in by then. */
  private frameAt = HOP - 1
  private untilHop = HOP
  /** Powers at the sample that is read, of the source and of what became of it. */
  private before = 0
  private after = 0

  constructor(semitones: number) {
    this.factor = 2 ** (semitones / 12)
  }

  /** Too little to be heard. */
  get isNeutral() {
    return Math.abs(this.factor - 1) < 0.001
  }

  process(input: Float32Array, output: Float32Array) {
    for (let i = 0; i < input.length; i++) {
      this.input[this.writeAt] = input[i]!
      this.writeAt = (this.writeAt + 1) % SIZE
      if (--this.untilHop === 0) {
        this.hop()
        this.untilHop = HOP
      }
      output[i] = this.asLoud(this.output[this.readAt]!)
      this.output[this.readAt] = 0
      this.readAt = (this.readAt + 1) % (2 * SIZE)
    }
  }

  /** Noise and vibrato don't fit together again whole where pieces overlap. */
  private asLoud(shifted: number): number {
    this.before += FRESH * (this.input[this.writeAt]! ** 2 - this.before)
    this.after += FRESH * (shifted ** 2 - this.after)
    const gain = Math.sqrt(this.before / (this.after + 1e-12))
    return shifted * Math.min(MOST_GAIN, Math.max(1, gain))
  }

  private hop() {
    ;[this.real, this.lastReal] = [this.lastReal, this.real]
    ;[this.imaginary, this.lastImaginary] = [this.lastImaginary, this.imaginary]
    const { real, imaginary, power, shiftedReal, shiftedImaginary } = this
    for (let i = 0; i < SIZE; i++) real[i] = this.input[(this.writeAt + i) % SIZE]! * window[i]!
    imaginary.fill(0)
    fft(real, imaginary)
    for (let bin = 0; bin <= HALF; bin++) power[bin] = real[bin]! ** 2 + imaginary[bin]! ** 2
    shiftedReal.fill(0)
    shiftedImaginary.fill(0)
    this.shiftPeaks(this.findPeaks())
    // The way back.
    fft(shiftedImaginary, shiftedReal)
    for (let i = 0; i < SIZE; i++)
      this.output[(this.frameAt + i) % (2 * SIZE)]! += (shiftedReal[i]! * window[i]!) / SUM
    this.frameAt = (this.frameAt + HOP) % (2 * SIZE)
  }

  private findPeaks(): number {
    const { power, peaks } = this
    let count = 0
    for (let bin = 0; bin <= HALF; bin++) {
      let isPeak = power[bin]! > 0
      for (let near = 1; isPeak && near <= NEIGHBOURS; near++)
        isPeak = power[bin]! > (power[bin - near] ?? 0) && power[bin]! >= (power[bin + near] ?? 0)
      if (isPeak) peaks[count++] = bin
    }
    return count
  }

  /**
   * Moves each peak to its new place together with all around it. Moved one by one, the frequencies that make up a
   * tone would work against each other, and how loud it is would hang on chance.
   */
  private shiftPeaks(count: number) {
    const { peaks, turned, factor } = this
    for (let i = 0, from = 0; i < count; i++) {
      const peak = peaks[i]!
      const to = i + 1 < count ? (peak + peaks[i + 1]!) >> 1 : HALF
      const advance = this.advanceOf(peak)
      const distance = Math.round((advance * (factor - 1) * SIZE) / (TURN * HOP))
      // Kept small: single precision would lose the phase of long sounds.
      const turn = (turned[peak]! + advance * (factor - 1)) % TURN
      this.move(from, to, distance, turn)
      from = to + 1
    }
  }

  /** How far a frequency has moved on since the last hop, in radians. */
  private advanceOf(bin: number): number {
    const [re, im] = [this.real[bin]!, this.imaginary[bin]!]
    const [lastRe, lastIm] = [this.lastReal[bin]!, this.lastImaginary[bin]!]
    const expected = (TURN * bin * HOP) / SIZE
    const change = Math.atan2(im * lastRe - re * lastIm, re * lastRe + im * lastIm) - expected
    return expected + change - TURN * Math.round(change / TURN)
  }

  private move(from: number, to: number, distance: number, turn: number) {
    const { real, imaginary, turned, shiftedReal, shiftedImaginary } = this
    const [cosine, sine] = [Math.cos(turn), Math.sin(turn)]
    for (let bin = from; bin <= to; bin++) {
      turned[bin] = turn
      const target = bin + distance
      if (target <= 0 || target >= HALF) continue
      const re = real[bin]! * cosine - imaginary[bin]! * sine
      const im = real[bin]! * sine + imaginary[bin]! * cosine
      shiftedReal[target]! += re
      shiftedImaginary[target]! += im
      shiftedReal[SIZE - target]! += re
      shiftedImaginary[SIZE - target]! -= im
    }
  }
}
