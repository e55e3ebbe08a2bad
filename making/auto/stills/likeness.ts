import type { Brightness } from '../deps'

/** 0 for equal pictures, 255 for black and white; null for what can't be compared. */
export function thumbDifference(a?: Brightness | null, b?: Brightness | null): number | null {
  if (!a?.thumb.length || a.thumb.length !== b?.thumb.length) return null
  const other = Array.from(b.thumb)
  return (
    Array.from(a.thumb).reduce((sum, value, cell) => sum + Math.abs(value - other[cell]!), 0) / other.length
  )
}
