/*
 * Samples a curve drawn through points and carries it as a text of numbers that both SVG and the
 * pixel code can use. `curveTableValues` writes the text, `joinCurveTables` chains two of them,
 * and `pixelTable` turns one into a lookup by byte. Null stands for "no change" all the way
 * through.
 */
import { clamp01 } from '@/common/basics'
import type { Point } from '@/common/project'

const SEGMENTS = 16

/**
 * Cubic Hermite interpolation between neighbouring points, which should be ordered by x. Beyond
 * the outer points their y is held.
 */
function curveValueAt(points: Point[], x: number): number {
  const first = points[0]!
  const last = points.at(-1)!
  if (x <= first.x) return first.y
  if (x >= last.x) return last.y

  let start = points.findIndex((point, i) => i + 1 < points.length && point.x <= x && x <= points[i + 1]!.x)
  let end = start + 1
  // No segment encloses x, as can happen with unordered points: the first and last point then
  // serve as one segment.
  if (start < 0) [start, end] = [0, points.length - 1]
  const a = points[start]!
  const b = points[end]!
  const before = points[start - 1]
  const after = points[end + 1]

  const width = b.x - a.x
  // Two points at the same x would divide by zero; the first one's y is taken instead.
  const c = width > 0 ? (x - a.x) / width : 0
  // The slope runs from the point before to the point after, scaled to this segment's width. At
  // either end of the curve the segment's own rise is used.
  const slopeA = before ? ((b.y - before.y) / (b.x - before.x)) * width : b.y - a.y
  const slopeB = after ? ((after.y - a.y) / (after.x - a.x)) * width : b.y - a.y
  const c2 = c * c
  const c3 = c2 * c
  return (
    (2 * c3 - 3 * c2 + 1) * a.y +
    ((c3 - 2 * c2 + c) * slopeA) / 2 +
    (-2 * c3 + 3 * c2) * b.y +
    ((c3 - c2) * slopeB) / 2
  )
}

const isStraight = (points: Point[]) =>
  points.length === 2 && points[0]!.x === 0 && points[0]!.y === 0 && points[1]!.x === 1 && points[1]!.y === 1

/** The curve at 17 places as text for an SVG transfer table, or null where it changes nothing. */
export function curveTableValues(points?: Point[] | null): string | null {
  if (!points || points.length < 2 || isStraight(points)) return null
  return Array.from({ length: SEGMENTS + 1 }, (_, i) =>
    clamp01(curveValueAt(points, i / SEGMENTS)).toFixed(3),
  ).join(' ')
}

function readTable(text: string | null | undefined): number[] | null {
  const values = (text ?? '').split(/\s+/).filter(Boolean).map(Number).filter(Number.isFinite)
  return values.length < 2 ? null : values
}

/** Linear between the table's values, as SVG transfer functions are. */
function tableValueAt(table: number[], x: number): number {
  const position = x * (table.length - 1)
  const index = Math.floor(position)
  const low = table[index]!
  // At x = 1 there is no next entry, so the last one stands in for it.
  const high = table[Math.min(table.length - 1, index + 1)]!
  return low + (high - low) * (position - index)
}

/** One table for two curves in a row, fine enough for 8-bit pixels. */
export function joinCurveTables(first: string | null, second: string | null): string | null {
  const a = readTable(first)
  const b = readTable(second)
  // With one curve missing, the other passes through unchanged.
  if (!a || !b) return a ? first : second
  return Array.from({ length: 256 }, (_, i) =>
    clamp01(tableValueAt(b, clamp01(tableValueAt(a, i / 255)))).toFixed(4),
  ).join(' ')
}

/** A table text as 256 channel values. */
export function pixelTable(text: string | null | undefined): Uint8ClampedArray | null {
  const table = readTable(text)
  if (!table) return null
  return Uint8ClampedArray.from({ length: 256 }, (_, i) => Math.round(tableValueAt(table, i / 255) * 255))
}
