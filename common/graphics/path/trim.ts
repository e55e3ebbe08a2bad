/*
 * Cuts a stretch out of a path by measured length. The percents and the offset become a begin and
 * a finish in units of length, and the walk over the segments keeps what lies between them. A
 * stretch that runs past the end is cut twice, as a tail up to the end and a head from the start.
 */
import { fraction } from '@/common/basics'
import type { BezierPath } from '../model/types'
import { pathOfSegments, pathSegments, type Segment, segmentLength, segmentPiece } from './segments'

function piece(
  segments: readonly Segment[],
  lengths: readonly number[],
  from: number,
  to: number,
): Segment[] {
  const kept: Segment[] = []
  let at = 0
  for (const [index, segment] of segments.entries()) {
    const length = lengths[index]!
    const start = Math.max(0, from - at)
    const end = Math.min(length, to - at)
    if (end > start) kept.push(start === 0 && end === length ? segment : segmentPiece(segment, start, end))
    at += length
  }
  return kept
}

/** Keeps a part of a path, given in percent of its length and turned around it by an offset in degrees. */
export function trimSinglePath(path: BezierPath, start: number, end: number, offset: number): BezierPath[] {
  const share = Math.min(1, Math.abs(end - start) / 100)
  const segments = pathSegments(path)
  const lengths = segments.map(segmentLength)
  const total = lengths.reduce((sum, length) => sum + length, 0)
  // The negated comparisons also catch NaN, which a plain "share <= 0" would let through.
  if (!(share > 0) || !(total > 0)) return []
  const begin = fraction(Math.min(start, end) / 100 + offset / 360) * total
  const finish = begin + share * total
  // With a total of 400, start 50, end 100 and offset 90, begin is 300 and finish 500: the tail
  // covers 300 to 400, the head 0 to 100. The small tolerance keeps rounding errors from starting
  // a second piece.
  if (finish <= total + 1e-9) return [pathOfSegments(piece(segments, lengths, begin, finish))]
  const tail = piece(segments, lengths, begin, total)
  const head = piece(segments, lengths, 0, finish - total)
  // On a closed path the tail runs on into the head, so both form one piece; on an open one they
  // stay two paths.
  const parts = path.closed ? [[...tail, ...head]] : [tail, head]
  return parts.filter((part) => part.length > 0).map((part) => pathOfSegments(part))
}
