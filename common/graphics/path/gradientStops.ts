/*
 * Reads, writes, samples and edits the stops of a gradient as plain lists that are not changed in
 * place. A list keeps the order in which its stops were made, so an index still names the same
 * stop after a move past its neighbours. Sampling and the CSS text need the order by place and
 * sort a copy for it. Edits give back a new list, or the very same one where there is nothing to
 * move, patch or remove.
 */
import { clamp, clamp01 } from '@/common/basics'
import { hexOfRgb } from '@/common/colour'
import { type GradientStop, gradientStopsFromJson } from './lists'

/**
 * Four decimals: 0.123456 becomes 0.1235.
 */
const roundOffset = (offset: number) => Math.round(offset * 1e4) / 1e4
/**
 * JSON has no NaN or infinity and would write null for them, so they are replaced first.
 */
const finiteOr = (value: number, fallback: number) => (Number.isFinite(value) ? value : fallback)

/** The colours of a gradient from its text, in the order in which they were made. */
export const parseGradientStops = (value: unknown): GradientStop[] =>
  gradientStopsFromJson(value).map((stop) => ({ ...stop, color: stop.color.toLowerCase() }))

/**
 * Numbers are brought into their limits and rounded, an opacity of 33.3333 to 33.33. The colour
 * goes out as it is; lower case comes with parsing.
 */
export const serializeGradientStops = (stops: readonly GradientStop[]): string =>
  JSON.stringify(
    stops.map(({ offset, color, opacity }) => ({
      offset: roundOffset(clamp01(finiteOr(offset, 0))),
      color,
      opacity: Math.round(clamp(finiteOr(opacity, 100), 0, 100) * 100) / 100,
    })),
  )

/**
 * Stops at one offset keep their order in the list, which decides which of them counts there.
 */
export const sortStopsStable = (stops: readonly GradientStop[]): GradientStop[] =>
  stops.toSorted((a, b) => a.offset - b.offset)

/**
 * Red, green and blue as 0 to 255: "#ff8000" gives 255, 128 and 0. A pair that cannot be read
 * counts as 0.
 */
const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) || 0)

/** A colour between two others, written as #rrggbb. */
export function mixColours(from: string, to: string, share: number): string {
  // A quarter of the way from #ff0000 to #0000ff the channels are 191.25, 0 and 63.75.
  const [a, b] = [channels(from), channels(to)]
  return hexOfRgb(a.map((value, i) => value + (b[i]! - value) * share))
}

/** The colour at a place from 0 to 1; beyond the outer stops it stays as it is there. */
export function gradientColorAt(
  stops: readonly GradientStop[],
  place: number,
): Pick<GradientStop, 'color' | 'opacity'> {
  const sorted = sortStopsStable(stops)
  const [first, last] = [sorted[0], sorted.at(-1)]
  if (!first || !last) return { color: '#ffffff', opacity: 100 }
  if (place <= first.offset) return { color: first.color, opacity: first.opacity }
  if (place >= last.offset) return { color: last.color, opacity: last.opacity }
  // The place now lies strictly between the outer stops. Starting at 1 leaves a stop on the left,
  // and of several stops at this very place the first is found and reached with a share of 1.
  const next = sorted.findIndex((stop, i) => i > 0 && stop.offset >= place)
  const [from, to] = [sorted[next - 1]!, sorted[next]!]
  const span = to.offset - from.offset
  const share = span > 0 ? (place - from.offset) / span : 0
  const opacity = from.opacity + (to.opacity - from.opacity) * share
  return { color: mixColours(from.color, to.color, share), opacity: Math.round(opacity * 100) / 100 }
}

/** The gradient as a style's background, from left to right. */
export function gradientCss(stops: readonly GradientStop[]): string {
  const colours = sortStopsStable(stops).map(({ color, opacity, offset }) => {
    const alpha = Math.round(opacity) / 100
    // Rounding also removes floating-point noise: 0.07 * 100 is 7.000000000000001.
    return { colour: `rgba(${channels(color).join(', ')}, ${alpha})`, place: roundOffset(offset * 100) }
  })
  if (!colours.length) return 'transparent'
  // CSS wants at least two colours in a gradient, so a single one is repeated.
  if (colours.length === 1) return `linear-gradient(to right, ${colours[0]!.colour}, ${colours[0]!.colour})`
  return `linear-gradient(to right, ${colours.map(({ colour, place }) => `${colour} ${place}%`).join(', ')})`
}

/** Puts a colour where it already is, so that nothing changes until it is moved or coloured. */
export function addGradientStop(stops: readonly GradientStop[], place: number) {
  // The place is limited before sampling, so that the colour fits the offset stored with it.
  const offset = clamp01(place)
  return { stops: [...stops, { offset, ...gradientColorAt(stops, offset) }], index: stops.length }
}

export function moveGradientStop(
  stops: readonly GradientStop[],
  index: number,
  offset: number,
): readonly GradientStop[] {
  // An index outside the list must end here, because with() would throw a RangeError for it.
  const stop = stops[index]
  const next = clamp01(offset)
  return !stop || stop.offset === next ? stops : stops.with(index, { ...stop, offset: next })
}

export function patchGradientStop(
  stops: readonly GradientStop[],
  index: number,
  patch: Partial<GradientStop>,
): readonly GradientStop[] {
  const stop = stops[index]
  if (!stop) return stops
  // The patch is laid over the stop first and its numbers are limited afterwards, so old values
  // pass through the same limits.
  const next = { ...stop, ...patch }
  return stops.with(index, {
    ...next,
    offset: clamp01(finiteOr(next.offset, 0)),
    opacity: clamp(finiteOr(next.opacity, 100), 0, 100),
  })
}

/** The last colour stays. */
export const removeGradientStop = (stops: readonly GradientStop[], index: number) =>
  stops.length > 1 && stops[index] ? stops.toSpliced(index, 1) : stops
