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
