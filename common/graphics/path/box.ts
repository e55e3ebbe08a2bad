/*
 * Measures the box around an SVG path string by flattening its parts into points, and keeps
 * results by string so that repeated requests needn't parse again.
 */
import { Lru } from '@/common/basics'
import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'
import { flattenPath } from './segments'
import { parseSvgPathData } from './svg'

export type PathBox = Point & Size

const known = new Lru<PathBox>(200)

function measure(path: string): PathBox {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const part of parseSvgPathData(path) ?? [])
    for (const [x, y] of flattenPath(part)) {
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y)
    }
  // A path without points, or one that can't be parsed, leaves the edges infinite and gets an
  // empty box at the origin.
  const isDrawn = [left, top, right, bottom].every(Number.isFinite)
  return isDrawn
    ? { x: left, y: top, width: right - left, height: bottom - top }
    : { x: 0, y: 0, width: 0, height: 0 }
}

/** The box that a path fills, without its stroke. */
export const pathBox = (path: string): PathBox => known.get(path, () => measure(path))
