import { fft } from './fft'

/** How loud the frequencies in a stretch of samples are; the size is a power of two. Made once, used for many stretches. */
export class Spectrum {
  private readonly window: Float64Array

  constructor(readonly size: number) {
    const shape = (_: number, i: number) => 0.5 * (1 - Math.cos((2 * Math.PI * i) / (size - 1)))
    this.window = Float64Array.from({ length: size }, shape)
  }

  /** Of the samples from `from` on; what lies beyond their ends counts as silence. */
  measure(samples: Float32Array, from: number): Float64Array {
    const { size, window } = this
    const real = window.map((shape, i) => (samples[from + i] ?? 0) * shape)
    const imaginary = new Float64Array(size)
    fft(real, imaginary)
    return real.subarray(0, size / 2).map((value, bin) => Math.hypot(value, imaginary[bin]!) / size)
  }
}
