/*
 * Checks colours and works out the stops of a gradient at a moment. Stops are made complete before
 * they are mixed, so missing values have their defaults by then.
 */
import { type ClipGradient, type GradientMoment, type GradientStop, mixColours } from '@/common/graphics'

/**
 * Hex digits, a bare word, or rgb and hsl with plain numbers. `url(#a)` doesn't match.
 */
const COLOUR = /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/-]+\))$/i

/** Projects and templates come from anywhere: only what is a colour gets into the picture. */
export const colourOr = (value: unknown, fallback: string): string =>
  typeof value === 'string' && COLOUR.test(value) ? value : fallback

type Stops = readonly Partial<GradientStop>[]

const complete = ({ offset, color, opacity }: Partial<GradientStop>): GradientStop => ({
  offset: Number(offset) || 0,
  color: colourOr(color, '#ffffff'),
  opacity: opacity ?? 100,
})

/** Between two lists of colours; the longer one's last ones are left out. */
const interpolateGradientStops = (from: Stops, to: Stops, share: number): GradientStop[] =>
  from.slice(0, to.length).map((stop, i) => {
    const [a, b] = [complete(stop), complete(to[i]!)]
    return {
      offset: a.offset + (b.offset - a.offset) * share,
      color: mixColours(a.color, b.color, share),
      opacity: a.opacity + (b.opacity - a.opacity) * share,
    }
  })

/**
 * Needs two or more keyframes, sorted by time. With keyframes at 0, 2 and 4, time 3 lies between
 * the last two with share 0.5.
 */
function keyedStops(keyframes: readonly GradientMoment[], time: number): GradientStop[] {
  // Skipping the first keeps `next - 1` in the list; times before it are held by the limit on the
  // share.
  const after = keyframes.findIndex((moment, i) => i > 0 && time <= moment.time)
  const next = after < 0 ? keyframes.length - 1 : after
  const [from, to] = [keyframes[next - 1]!, keyframes[next]!]
  const span = to.time - from.time
  // Two keyframes at the same time would divide by zero.
  const share = span > 0 ? Math.min(1, Math.max(0, (time - from.time) / span)) : 0
  return interpolateGradientStops(from.stops ?? [], to.stops ?? [], share)
}

export function gradientStopsAt({ keyframes, stops }: ClipGradient, time: number): GradientStop[] {
  if (Array.isArray(keyframes) && keyframes.length >= 2) return keyedStops(keyframes, time)
  return (Array.isArray(stops) ? stops : []).map(complete)
}
