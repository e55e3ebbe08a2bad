/*
 * Reads, draws, samples and changes the stops of a gradient. Stored text becomes a list, each
 * change returns a list without touching the one it got, and the result is written back as JSON.
 * Offsets run from 0 to 1 and opacities from 0 to 100. Drawing and sampling sort a copy, whereas
 * changing and removing take an index into the list as it was given.
 */
import { clamp01 } from '@/common/basics'
import { type GradientStop, gradientStopsFromJson } from '@/common/graphics'

export type Stops = readonly GradientStop[]

export const readStops = (text: unknown): Stops => gradientStopsFromJson(text)
export const writeStops = (stops: Stops): string => JSON.stringify(stops)

const byOffset = (stops: Stops) => stops.toSorted((a, b) => a.offset - b.offset)

/**
 * Appends the opacity as two hex digits, so the colour must have the form `#rrggbb`. Opacity 50
 * gives 127.5, rounded to 128 and written `80`; opacity 2 gives 5, which needs the padding to
 * become `05`.
 */
const withAlpha = ({ color, opacity }: GradientStop) =>
  `${color}${Math.round((opacity / 100) * 255)
    .toString(16)
    .padStart(2, '0')}`

/** The stops from left to right, for a page. */
export function gradientCss(stops: Stops): string {
  const parts = byOffset(stops).map((stop) => `${withAlpha(stop)} ${stop.offset * 100}%`)
  if (parts.length === 0) return 'none'
  return `linear-gradient(to right, ${(parts.length === 1 ? [parts[0], parts[0]] : parts).join(', ')})`
}

/**
 * Mixes red, green and blue separately, from the digit pairs at 1, 3 and 5. Halfway from `#000000`
 * to `#ffffff` each is 127.5, rounded to 128, which makes `#808080`.
 */
const mixHex = (from: string, to: string, share: number) =>
  `#${[1, 3, 5]
    .map((at) => {
      const [a, b] = [from, to].map((color) => Number.parseInt(color.slice(at, at + 2), 16)) as [
        number,
        number,
      ]
      return Math.round(a + (b - a) * share)
        .toString(16)
        .padStart(2, '0')
    })
    .join('')}`

/** What the gradient shows at a place: a new stop there changes nothing yet. */
export function stopAt(stops: Stops, offset: number): GradientStop {
  const sorted = byOffset(stops)
  const before = sorted.findLast((stop) => stop.offset <= offset)
  const after = sorted.find((stop) => stop.offset > offset)
  const one = before ?? after ?? { color: '#ffffff', opacity: 100 }
  // Left of the first stop or from the last one on there is nothing to mix, so the nearest stop
  // counts; an empty list gives opaque white. Below this line `after` lies strictly right of
  // `before`, so the division cannot be by zero.
  if (!before || !after) return { offset, color: one.color, opacity: one.opacity }
  const share = (offset - before.offset) / (after.offset - before.offset)
  return {
    offset,
    color: mixHex(before.color, after.color, share),
    opacity: Math.round(before.opacity + (after.opacity - before.opacity) * share),
  }
}

/**
 * The stop keeps its index even when its new offset passes a neighbour, so an index held during a
 * drag stays valid.
 */
export const changeStop = (stops: Stops, index: number, change: Partial<GradientStop>): Stops =>
  stops.map((stop, i) =>
    i === index ? { ...stop, ...change, offset: clamp01(change.offset ?? stop.offset) } : stop,
  )

/** The last one stays: a gradient has at least one colour. */
export const removeStop = (stops: Stops, index: number): Stops =>
  stops.length > 1 ? stops.toSpliced(index, 1) : stops
