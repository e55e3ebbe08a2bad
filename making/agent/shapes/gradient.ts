/*
 * Reads loosely written gradient descriptions into one fixed form, with sorted stops, offsets from
 * 0 to 1 and opacities in percent. Stops are normalized first, and the type, angle and centre are
 * added only if at least two remain. Unreadable colours turn white instead of failing.
 */
import { clamp, clamp01, filterValues, isNumber, isRecord, listIn, pick, recordIn } from '@/common/basics'
import { percentFrom } from '../tools/fields'
import { readPaint } from './color'

export interface ShapeGradient {
  type: 'linear' | 'radial'
  gradient: {
    stops: { offset: number; color: string; opacity: number }[]
    /** Degrees; 90 runs from top to bottom. */
    angle: number
    /** Percent of the box. */
    cx?: number
    cy?: number
    r?: number
  }
}

/** Some write it as a share. */
const opacityOf = (value: number) => clamp(percentFrom(value, 100), 0, 100)

function readStops(input: Record<string, unknown>) {
  const given = input.stops ?? input.colors
  const list = listIn(given)
  const stops = list
    .map((entry, index) => {
      const stop = recordIn(entry)
      // Stops without a place are spread evenly: three get 0, 0.5 and 1. A lone one gets 0, which
      // avoids dividing by zero.
      const even = list.length > 1 ? index / (list.length - 1) : 0
      const said = typeof entry === 'string' ? entry : stop.color
      const isClear = String(said).trim().toLowerCase() === 'transparent'
      const paint = readPaint(said)
      const offset = [stop.offset, stop.at, stop.position].find(isNumber) ?? even
      // An offset of 50 becomes 0.5, while 1 stays the end and is not read as one percent.
      return {
        // Some write percent.
        offset: clamp01(offset > 1 ? offset / 100 : offset),
        color: isClear ? null : (paint?.color ?? '#ffffff'),
        opacity: isClear ? 0 : isNumber(stop.opacity) ? opacityOf(stop.opacity) : (paint?.opacity ?? 100),
      }
    })
    .sort((a, b) => a.offset - b.offset)
  // What fades away keeps its colour.
  return stops.map((stop, index) => ({
    ...stop,
    color: stop.color ?? stops[index - 1]?.color ?? stops[index + 1]?.color ?? '#000000',
  }))
}

/** A gradient out of a description; null when it has none or fewer than two colours. */
export function readGradient(...candidates: unknown[]): ShapeGradient | null {
  // The first record decides; later candidates are not tried even if it has too few stops.
  const input = candidates.find(isRecord)
  if (!input) return null
  const stops = readStops(input)
  if (stops.length < 2) return null
  const type = /radial/i.test(String(input.type ?? input.kind ?? '')) ? 'radial' : 'linear'
  const angle = isNumber(input.angle) ? input.angle : type === 'linear' ? 90 : 0
  const centre = type === 'radial' ? filterValues(pick(input, ['cx', 'cy', 'r']), isNumber) : {}
  return { type, gradient: { stops, angle, ...centre } }
}
