/*
 * Measures the box around a path and remembers the latest 200 results by path text.
 */
import type { Size } from '@/common/geometry'
import { flattenPath, parseSvgPathData } from '@/common/graphics'
import type { Point } from '@/common/project'

export type Box = Point & Size

/**
 * A map keeps the order of adding, so its first key is the oldest. Boxes are handed out as they
 * are stored: callers must not change them.
 */
const known = new Map<string, Box>()
const MOST_KNOWN = 200

function measure(path: string): Box {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const part of parseSvgPathData(path) ?? [])
    for (const [x, y] of flattenPath(part)) {
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y)
    }
  // Without points the edges stay infinite; that, like NaN, gives an empty box.
  const isDrawn = [left, top, right, bottom].every(Number.isFinite)
  return isDrawn
    ? { x: left, y: top, width: right - left, height: bottom - top }
    : { x: 0, y: 0, width: 0, height: 0 }
}

/** The box that a path fills, without its stroke. */
export function pathBox(path: string): Box {
  const found = known.get(path)
  if (found) return found
  const box = measure(path)
  if (known.size >= MOST_KNOWN) known.delete(known.keys().next().value!)
  known.set(path, box)
  return box
}
