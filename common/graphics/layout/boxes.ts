/*
 * Places a letter's ink around its origin, with y growing downwards, and merges boxes where either
 * may be missing.
 */
import type { Box, InkExtent } from './types'

export const glyphInkBox = ({ left, right, ascent, descent }: InkExtent, x: number, y: number): Box => ({
  x0: x - left,
  y0: y - ascent,
  x1: x + right,
  y1: y + descent,
})

/** The smallest box around both. */
export function unionBox<A extends Box | null | undefined>(a: A, b: Box | null | undefined): A | Box {
  // With neither box given, the result is a's own null or undefined.
  if (!a) return (b ?? a) as A | Box
  if (!b) return a
  return {
    x0: Math.min(a.x0, b.x0),
    y0: Math.min(a.y0, b.y0),
    x1: Math.max(a.x1, b.x1),
    y1: Math.max(a.y1, b.y1),
  }
}
