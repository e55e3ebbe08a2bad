/*
 * Turns a checked shape spec into the geometry a layer is built from. Rectangles, ellipses, stars
 * and polygons are described by their parameters, while lines and free paths are written as SVG
 * path data and read back by one common parser.
 */
import {
  type BezierPath,
  parseSvgPathData,
  pathHalfExtent,
  type ShapeDescription,
  type Vec2,
} from '@/common/graphics'
import { pathInBox } from '../shapes/geometry'
import type { ShapeSpec } from '../shapes/spec'

interface Geometry {
  shape: ShapeDescription
  size: Vec2
  isOpen: boolean
  /** Further parts of a path. */
  more: readonly BezierPath[]
}

const simple = (shape: ShapeDescription, size: Vec2): Geometry => ({ shape, size, isOpen: false, more: [] })

function pathGeometry(data: string): Geometry {
  const paths = parseSvgPathData(data) ?? []
  const [first, ...more] = paths
  if (!first) throw new Error('pathData ist kein lesbarer SVG-Pfad.')
  const sizes = paths.map(pathHalfExtent)
  // The first path becomes the shape and the rest go to `more`. The size takes the largest extent
  // per axis over all paths, and a single closed path is enough to make the whole count as closed.
  return {
    shape: { type: 'path', ...first },
    size: [Math.max(...sizes.map(([w]) => w)), Math.max(...sizes.map(([, h]) => h))],
    isOpen: paths.every(({ closed }) => !closed),
    more,
  }
}

export function shapeGeometryFromSpec(spec: ShapeSpec): Geometry {
  const { w, h, points, innerRatio, roundness } = spec
  // Stars and polygons are as large as the shorter side: 100 by 60 gives 60. Signs are dropped
  // because w and h may be negative.
  const side = Math.min(Math.abs(w), Math.abs(h))
  switch (spec.shapeType) {
    case 'rectangle':
      return simple({ type: 'rect', ...(roundness > 0 && { roundness }) }, [w, h])
    case 'ellipse':
      return simple({ type: 'ellipse' }, [w, h])
    case 'star':
      return simple({ type: 'star', points, innerRatio }, [side, side])
    case 'polygon':
      return simple({ type: 'polygon', points }, [side, side])
    case 'line':
      // The line runs through the origin, and the signs of w and h give its slant: w = 100, h =
      // -40 goes from (-50, 20) to (50, -20).
      return pathGeometry(`M${-w / 2} ${-h / 2}L${w / 2} ${h / 2}`)
    case 'path':
      return pathGeometry(pathInBox(spec.pathData, spec))
  }
}
