const FALLBACK_RATE = 30

const rateOf = (fps: number | null | undefined) => (fps && fps > 0 ? fps : FALLBACK_RATE)

/** The nearest moment at which a picture of the film begins. */
export function onFrame(seconds: number, fps?: number | null): number {
  const rate = rateOf(fps)
  return Math.round(seconds * rate) / rate
}

/** As many whole pictures as fit into a length. */
export function wholeFrames(seconds: number, fps?: number | null): number {
  const rate = rateOf(fps)
  return Math.floor(seconds * rate + 1e-6) / rate
}

/** Rates are written rounded: 29.97 means 30000/1001, and over an hour that makes a difference. */
export function exactFrameRate(fps: number): number {
  const whole = Math.ceil(fps)
  const exact = (whole * 1000) / 1001
  return Math.abs(exact - fps) < Math.min(0.005, whole - fps) ? exact : fps
}

/** In frames: neighbours whose cut lies between two of them by a hair must take the same one. */
const ROUNDING_TOLERANCE = 1e-4

/** Which picture of a film begins next to a time. Lengths follow from two of them, or they would add up to another film. */
export const frameNumber = (seconds: number, fps?: number | null): number =>
  Number.isFinite(seconds)
    ? Math.max(0, Math.round(seconds * exactFrameRate(rateOf(fps)) + ROUNDING_TOLERANCE))
    : 0
