import type { ClipGradient, GradientMoment, GradientStop } from '@/common/graphics'

const COLOUR = /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/-]+\))$/i

/** Projects and templates come from anywhere: only what is a colour gets into the picture. */
export const colourOr = (value: unknown, fallback: string): string =>
  typeof value === 'string' && COLOUR.test(value) ? value : fallback

const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) || 0)

export function mixColours(from: string, to: string, share: number): string {
  const [a, b] = [channels(from), channels(to)]
  return `#${a
    .map((value, i) => Math.min(255, Math.max(0, Math.round(value + (b[i]! - value) * share))))
    .map((value) => value.toString(16).padStart(2, '0'))
    .join('')}`
}

type Stops = readonly Partial<GradientStop>[]

const complete = ({ offset, color, opacity }: Partial<GradientStop>): GradientStop => ({
  offset: Number(offset) || 0,
  color: colourOr(color, '#ffffff'),
  opacity: opacity ?? 100,
})

/** Between two lists of colours; the longer one's last ones are left out. */
export const interpolateGradientStops = (from: Stops, to: Stops, share: number): GradientStop[] =>
  from.slice(0, to.length).map((stop, i) => {
    const [a, b] = [complete(stop), complete(to[i]!)]
    return {
      offset: a.offset + (b.offset - a.offset) * share,
      color: mixColours(a.color, b.color, share),
      opacity: a.opacity + (b.opacity - a.opacity) * share,
    }
  })

function keyedStops(keyframes: readonly GradientMoment[], time: number): GradientStop[] {
  const after = keyframes.findIndex((moment, i) => i > 0 && time <= moment.time)
  const next = after < 0 ? keyframes.length - 1 : after
  const [from, to] = [keyframes[next - 1]!, keyframes[next]!]
  const span = to.time - from.time
  const share = span > 0 ? Math.min(1, Math.max(0, (time - from.time) / span)) : 0
  return interpolateGradientStops(from.stops ?? [], to.stops ?? [], share)
}

/** The colours of a gradient at a moment of the clip. */
export function gradientStopsAt(gradient: ClipGradient, time: number): GradientStop[] {
  const { keyframes, stops } = gradient
  if (Array.isArray(keyframes) && keyframes.length >= 2) return keyedStops(keyframes, time)
  return (Array.isArray(stops) ? stops : []).map(complete)
}

/** The colour at a place of a gradient; beyond its ends it stays as it is there. */
export function gradientColourAt(stops: readonly GradientStop[], place: number): GradientStop {
  const next = stops.findIndex((stop, i) => i > 0 && place <= stop.offset)
  const to = stops[next < 0 ? stops.length - 1 : next]!
  const from = stops[Math.max(0, stops.indexOf(to) - 1)]!
  const span = to.offset - from.offset
  const share = span > 0 ? Math.min(1, Math.max(0, (place - from.offset) / span)) : 0
  return {
    offset: place,
    color: mixColours(from.color, to.color, share),
    opacity: from.opacity + (to.opacity - from.opacity) * share,
  }
}
