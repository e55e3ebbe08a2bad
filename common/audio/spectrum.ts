/** Powers of the frequencies in a stretch of samples; the size is a power of two. Made once, used for many stretches. */
export class Spectrum {
  private readonly window: Float64Array
  private readonly cosines: Float64Array
  private readonly sines: Float64Array
  private readonly real: Float64Array
  private readonly imaginary: Float64Array
  readonly magnitudes: Float64Array

  constructor(readonly size: number) {
    const table = (length: number, at: (i: number) => number) =>
      Float64Array.from({ length }, (_, i) => at(i))
    this.window = table(size, (i) => 0.5 * (1 - Math.cos((2 * Math.PI * i) / (size - 1))))
    this.cosines = table(size / 2, (i) => Math.cos((-2 * Math.PI * i) / size))
    this.sines = table(size / 2, (i) => Math.sin((-2 * Math.PI * i) / size))
    this.real = new Float64Array(size)
    this.imaginary = new Float64Array(size)
    this.magnitudes = new Float64Array(size / 2)
  }

  /** Of the samples from `from` on; what lies beyond their ends counts as silence. */
  measure(samples: Float32Array, from: number): Float64Array {
    const { size, real, imaginary, window } = this
    const bits = Math.log2(size)
    for (let i = 0; i < size; i++) {
      let at = 0
      for (let bit = 0; bit < bits; bit++) at |= ((i >> bit) & 1) << (bits - 1 - bit)
      real[at] = (samples[from + i] ?? 0) * window[i]!
    }
    imaginary.fill(0)
    for (let width = 2; width <= size; width *= 2) this.combine(width)
    for (let bin = 0; bin < size / 2; bin++)
      this.magnitudes[bin] = Math.hypot(real[bin]!, imaginary[bin]!) / size
    return this.magnitudes
  }

  private combine(width: number) {
    const { size, real, imaginary, cosines, sines } = this
    const half = width / 2
    for (let block = 0; block < size; block += width)
      for (let j = 0; j < half; j++) {
        const [even, odd] = [block + j, block + j + half]
        const [cosine, sine] = [cosines[(j * size) / width]!, sines[(j * size) / width]!]
        const re = cosine * real[odd]! - sine * imaginary[odd]!
        const im = cosine * imaginary[odd]! + sine * real[odd]!
        real[odd] = real[even]! - re
        imaginary[odd] = imaginary[even]! - im
        real[even]! += re
        imaginary[even]! += im
      }
  }
}
