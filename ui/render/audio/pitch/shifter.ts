const SIZE = 2048
const HOP = 512
const HALF = SIZE / 2
const TURN = 2 * Math.PI
/** Samples by which shifted sound comes late. */
export const PITCH_DELAY = SIZE - 1

const window = Float32Array.from({ length: SIZE }, (_, i) => 0.5 * (1 - Math.cos((TURN * i) / SIZE)))
const cosines = Float32Array.from({ length: HALF }, (_, i) => Math.cos((-TURN * i) / SIZE))
const sines = Float32Array.from({ length: HALF }, (_, i) => Math.sin((-TURN * i) / SIZE))
const reversed = Uint32Array.from({ length: SIZE }, (_, i) => {
  let bits = 0
  for (let rest = i, size = SIZE; size > 1; size >>= 1, rest >>= 1) bits = (bits << 1) | (rest & 1)
  return bits
})

function swap(values: Float32Array, i: number, j: number) {
  const value = values[i]!
  values[i] = values[j]!
  values[j] = value
}

function transform(real: Float32Array, imaginary: Float32Array, isInverse: boolean) {
  for (let i = 0; i < SIZE; i++) {
    const other = reversed[i]!
    if (other <= i) continue
    swap(real, i, other)
    swap(imaginary, i, other)
  }
  for (let size = 2; size <= SIZE; size *= 2) {
    const half = size / 2
    for (let block = 0; block < SIZE; block += size) {
      for (let j = 0; j < half; j++) {
        const twiddle = (j * SIZE) / size
        const cosine = cosines[twiddle]!
        const sine = isInverse ? -sines[twiddle]! : sines[twiddle]!
        const even = block + j
        const odd = even + half
        const re = cosine * real[odd]! - sine * imaginary[odd]!
        const im = cosine * imaginary[odd]! + sine * real[odd]!
        real[odd] = real[even]! - re
        imaginary[odd] = imaginary[even]! - im
        real[even]! += re
        imaginary[even]! += im
      }
    }
  }
  if (!isInverse) return
  for (let i = 0; i < SIZE; i++) {
    real[i]! /= SIZE
    imaginary[i]! /= SIZE
  }
}

/** Moves the pitch of one channel without changing how long it lasts. Runs on the audio thread: nothing is allocated later. */
export class PitchShifter {
  readonly factor: number
  private readonly input = new Float32Array(SIZE)
  private readonly output = new Float32Array(2 * SIZE)
  private readonly lastPhase = new Float32Array(HALF + 1)
  private readonly phase = new Float32Array(HALF + 1)
  /** Of each shifted frequency: all that meets there, the strongest of it, and how far that one moves on. */
  private readonly strength = new Float32Array(HALF + 1)
  private readonly strongest = new Float32Array(HALF + 1)
  private readonly advance = new Float32Array(HALF + 1)
  private readonly real = new Float32Array(SIZE)
  private readonly imaginary = new Float32Array(SIZE)
  private readonly shiftedReal = new Float32Array(SIZE)
  private readonly shiftedImaginary = new Float32Array(SIZE)
  private writeAt = 0
  private readAt = 0
  /** Each frame begins at the sample that is read next: all that overlap there are in by then. */
  private frameAt = HOP - 1
  private untilHop = HOP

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
      output[i] = this.output[this.readAt]!
      this.output[this.readAt] = 0
      this.readAt = (this.readAt + 1) % (2 * SIZE)
    }
  }

  private hop() {
    const { real, imaginary, shiftedReal, shiftedImaginary } = this
    for (let i = 0; i < SIZE; i++) real[i] = this.input[(this.writeAt + i) % SIZE]! * window[i]!
    imaginary.fill(0)
    transform(real, imaginary, false)
    this.shiftBins()
    transform(shiftedReal, shiftedImaginary, true)
    for (let i = 0; i < SIZE; i++)
      this.output[(this.frameAt + i) % (2 * SIZE)]! += shiftedReal[i]! * window[i]!
    this.frameAt = (this.frameAt + HOP) % (2 * SIZE)
  }

  /** Puts each frequency where its shifted one lies and lets it go on from the phase that it had there. */
  private shiftBins() {
    const { real, imaginary, lastPhase, strength, strongest, advance, phase, factor } = this
    strength.fill(0)
    strongest.fill(0)
    for (let bin = 0; bin <= HALF; bin++) {
      const angle = Math.atan2(imaginary[bin]!, real[bin]!)
      const expected = (TURN * bin * HOP) / SIZE
      let change = angle - lastPhase[bin]! - expected
      change -= TURN * Math.round(change / TURN)
      lastPhase[bin] = angle
      const target = Math.round(bin * factor)
      if (target > HALF) continue
      const magnitude = Math.hypot(real[bin]!, imaginary[bin]!)
      strength[target]! += magnitude
      // Downwards several frequencies meet; moving on with each of them would miss the pitch.
      if (magnitude < strongest[target]!) continue
      strongest[target] = magnitude
      advance[target] = (expected + change) * factor
    }
    const { shiftedReal, shiftedImaginary } = this
    for (let bin = 0; bin <= HALF; bin++) {
      // Kept small: single precision would lose the phase of long sounds.
      if (strength[bin]! > 0) phase[bin] = (phase[bin]! + advance[bin]!) % TURN
      const re = strength[bin]! * Math.cos(phase[bin]!)
      const im = strength[bin]! * Math.sin(phase[bin]!)
      shiftedReal[bin] = re
      shiftedImaginary[bin] = im
      if (bin === 0 || bin === HALF) continue
      shiftedReal[SIZE - bin] = re
      shiftedImaginary[SIZE - bin] = -im
    }
  }
}
