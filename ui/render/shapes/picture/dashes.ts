import { listIn } from '@/common/basics'
import { type ClipStroke, normalizeDashArray } from '@/common/graphics'
import { measurePathLength } from '../subpaths'
import type { Piece } from './trims'

/** Lengths of dashes and gaps in turn; none for a plain line. */
export function dashesOf({ dashArray }: ClipStroke): number[] {
  const dashes = normalizeDashArray(listIn(dashArray))
  return dashes.length % 2 ? [...dashes, ...dashes] : dashes
}

/** Shorter ones can't be told from a plain line. */
const MOST_DASHES = 4000

/** The dashes that lie between two places of a line, as its start and end in pixels. */
function dashesBetween(begin: number, end: number, dashes: readonly number[], offset: number) {
  const period = dashes.reduce((sum, dash) => sum + dash, 0)
  if ((end - begin) * dashes.length > MOST_DASHES * period) return [[begin, end] as const]
  const found: (readonly [number, number])[] = []
  let place = Math.floor((begin + offset) / period) * period - offset
  for (let i = 0; place < end; i++) {
    const next = place + dashes[i % dashes.length]!
    if (i % 2 === 0 && (next > begin || place === begin))
      found.push([Math.max(place, begin), Math.min(next, end)])
    place = next
  }
  return found
}

/** Draws a part of a line, with its dashes where they lie on the whole one; null where nothing of it is seen. */
export function partOfLine(
  { path, from, to }: Pick<Piece, 'path' | 'from' | 'to'>,
  dashes: readonly number[],
  offset: number,
) {
  // The whole line stays without, so that its ends join.
  const isWhole = from <= 0 && to >= 1
  if (!dashes.length)
    return isWhole ? {} : { pathLength: 1, strokeDasharray: `${to - from} 2`, strokeDashoffset: -from }
  if (isWhole) return { strokeDasharray: dashes.join(' '), strokeDashoffset: offset }
  const length = measurePathLength(path)
  const shown = dashesBetween(from * length, to * length, dashes, offset)
  if (!shown.length) return null
  const lengths = shown.flatMap(([begin, end], i) => [
    end - begin,
    (shown[i + 1]?.[0] ?? 2 * length + end) - end,
  ])
  return { strokeDasharray: lengths.join(' '), strokeDashoffset: -shown[0]![0] }
}
