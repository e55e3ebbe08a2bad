/*
 * Turns the pixel lines beyond which a text is to hide into a visible box in percent of the
 * canvas.
 */
import { hundredths, isNumber, mapValues } from '@/common/basics'
import type { Size } from '@/common/geometry'

type Fields = Readonly<Record<string, unknown>>

export const HIDE_NAMES = ['hide_below', 'hide_above', 'hide_right', 'hide_left'] as const

/** The part of the picture in which a text shows, in percent; null when nothing hides it. */
export function clipRectOf(sources: readonly Fields[], { width, height }: Size) {
  const shares = (name: (typeof HIDE_NAMES)[number], side: number) =>
    sources.flatMap((source) => (isNumber(source[name]) ? [(source[name] / side) * 100] : []))
  const [below, above] = [shares('hide_below', height), shares('hide_above', height)]
  const [right, left] = [shares('hide_right', width), shares('hide_left', width)]
  if ([below, above, right, left].flat().length === 0) return null
  // Of several lines on one side the one that hides most counts. Right and below give edges, so x
  // and y are taken off: hide_left 480 and hide_right 1440 of 1920 give x 25 and w 50. Lines that
  // cross give 0, not a negative size.
  const [x, y] = [Math.max(0, ...left), Math.max(0, ...above)]
  const [w, h] = [Math.min(100, ...right) - x, Math.min(100, ...below) - y]
  return mapValues({ x, y, w: Math.max(0, w), h: Math.max(0, h) }, (value) => hundredths(value))
}
