/*
 * Shifts the part of its source that a clip shows without changing its width, and tells whether
 * there is room for that.
 */
import type { SourceStretch } from './source'

const NO_ROOM = 0.001

export const hasSlipRoom = (source: SourceStretch): boolean =>
  source.free || source.in - source.from > NO_ROOM || source.to - source.out > NO_ROOM

/** The source range moved by `amount`, held inside the source. */
export function slippedRange(source: SourceStretch, amount: number): { in: number; out: number } {
  const width = source.out - source.in
  // With a source from 0 to 10 showing 2 to 5, an amount of 9 stops at 7 to 10.
  const start = Math.max(source.from, Math.min(source.in + amount, source.to - width))
  return { in: start, out: Math.min(source.to, start + width) }
}
