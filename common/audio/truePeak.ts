/** Samples from which a value between two of them is made. */
export const TAPS = 12

const sinc = (x: number) => (x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x))

/** Three values between two samples, so that peaks which the samples miss are seen. */
export const INTERPOLATORS = [0.25, 0.5, 0.75].map((phase) =>
  Float64Array.from({ length: TAPS }, (_, k) => {
    const x = k - 5 - phase
    return sinc(x) * 0.5 * (1 + Math.cos((Math.PI * x) / 6))
  }),
)

/** No value between samples is larger than the largest of them by more than this. */
export const MOST_OVERSHOOT = Math.max(
  ...INTERPOLATORS.map((taps) => taps.reduce((sum, tap) => sum + Math.abs(tap), 0)),
)
