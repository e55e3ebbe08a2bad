/**
 * Easing curves that map elapsed progress to the share of the way covered, from 0 to 1. `backOut`
 * and `elasticOut` pass 1 in between, so callers must bear overshoot, while `bounceOut` touches 1
 * at each landing and falls back.
 */
export type Curve = (progress: number) => number

export const easeOut: Curve = (p) => 1 - (1 - p) ** 3
export const easeInOut: Curve = (p) => (p < 0.5 ? 4 * p ** 3 : 1 - (-2 * p + 2) ** 3 / 2)

/** Overshoots a little and comes back. */
export const backOut: Curve = (p) => 1 + 2.70158 * (p - 1) ** 3 + 1.70158 * (p - 1) ** 2

export const elasticOut: Curve = (p) =>
  p <= 0 ? 0 : p >= 1 ? 1 : 2 ** (-10 * p) * Math.sin(((p * 10 - 0.75) * 2 * Math.PI) / 3) + 1

export const bounceOut: Curve = (p) => {
  const bounce = (x: number, height: number) => 7.5625 * x * x + height
  if (p < 1 / 2.75) return bounce(p, 0)
  if (p < 2 / 2.75) return bounce(p - 1.5 / 2.75, 0.75)
  if (p < 2.5 / 2.75) return bounce(p - 2.25 / 2.75, 0.9375)
  return bounce(p - 2.625 / 2.75, 0.984375)
}
