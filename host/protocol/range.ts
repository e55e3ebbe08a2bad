/**
 * Turns a Range header into byte positions counted from 0, both ends included. A header in another
 * form gives null, and a range that the file cannot meet gives 'unmet'.
 */
export interface ByteRange {
  start: number
  /** Inclusive. */
  end: number
}

/** The asked range; null serves the whole file. */
export function parseRange(header: string | null | undefined, size: number): ByteRange | null | 'unmet' {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec((header ?? '').trim()) ?? []
  if (first === undefined || last === undefined || (first === '' && last === '')) return null
  if (first === '') {
    const length = Number(last)
    // The last 200 of 1000 bytes are 800 to 999.
    return length > 0 && size > 0 ? { start: Math.max(0, size - length), end: size - 1 } : 'unmet'
  }
  const start = Number(first)
  // An end beyond the file is cut: 900-2000 of 1000 bytes ends at 999.
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1)
  return start > end || start >= size ? 'unmet' : { start, end }
}
