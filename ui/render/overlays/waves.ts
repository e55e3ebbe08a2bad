/** Seconds that rounding may lack, or some steps would come a picture late. */
const ROUNDING = 1e-6

const share = (t: number, period: number) =>
  Number.isFinite(period) && period > 0 ? ((t + ROUNDING) % period) / period : 0

/** 0 at the start of each period, 1 in its middle. Something that never repeats stays at its start. */
export const cosineWave = (t: number, period: number, delay = 0) =>
  0.5 - 0.5 * Math.cos(2 * Math.PI * share(t + delay, period))

/** How much of the period has passed. */
export const phaseOf = share

/** One entry after the other, each for an equal part of the period. */
export const stepped = <Entry>(table: readonly Entry[], t: number, period: number): Entry =>
  table[Math.floor(share(t, period) * table.length) % table.length]!

/** Comes in over the first part of the way and leaves over the last. */
export function edgeRamp(phase: number, ramp: number): number {
  if (phase < ramp) return phase / ramp
  return phase > 1 - ramp ? (1 - phase) / ramp : 1
}

/** A colour of six digits with an opacity; anything else is the fallback. */
export function tint(colour: unknown, alpha: number, fallback = 'ffffff'): string {
  const digits = /^#?([0-9a-f]{6})$/i.exec(String(colour))?.[1] ?? fallback
  const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
  return `rgb(${r} ${g} ${b} / ${Number(Math.max(0, alpha).toFixed(4))})`
}
