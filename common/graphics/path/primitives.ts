/*
 * Builds paths for rectangles, ellipses, polygons, stars and shapes with vertices of their own.
 * The three lists of a path run in parallel, and handles are relative to their vertex. With
 * positive sizes the built-in shapes run clockwise where y points down, which matters to code that
 * walks along them. The first four kinds come from a size, the last from its own points.
 */
import type { BezierPath, ShapeDescription, Vec2 } from '../model/types'
import { ORIGIN, polygon } from './vector'

/** Handle length of a quarter circle, as a share of its radius. */
const ARC_HANDLE = 0.5523

/**
 * Begins at the top and goes on to the right. In and out handles at a vertex are opposite, which
 * keeps the outline smooth; a radius of 100 gives handles of 55.23.
 */
export const ellipsePath = (rx: number, ry: number, [x, y]: Vec2 = ORIGIN): BezierPath => {
  const kx = ARC_HANDLE * rx
  const ky = ARC_HANDLE * ry
  return {
    vertices: [
      [x, y - ry],
      [x + rx, y],
      [x, y + ry],
      [x - rx, y],
    ],
    inTangents: [
      [-kx, 0],
      [0, -ky],
      [kx, 0],
      [0, ky],
    ],
    outTangents: [
      [kx, 0],
      [0, ky],
      [-kx, 0],
      [0, -ky],
    ],
    closed: true,
  }
}

/**
 * Begins at the upper left corner; trimming counts its percentages from there.
 */
export const rectPath = (w: number, h: number, [x, y]: Vec2 = ORIGIN): BezierPath =>
  polygon([
    [x - w / 2, y - h / 2],
    [x + w / 2, y - h / 2],
    [x + w / 2, y + h / 2],
    [x - w / 2, y + h / 2],
  ])

/** Begins at its upper left corner; a negative size mirrors the corners too. */
export function roundedRectPath(w: number, h: number, radius: number, [x, y]: Vec2 = ORIGIN): BezierPath {
  const [left, top, right, bottom] = [x - w / 2, y - h / 2, x + w / 2, y + h / 2]
  // The radius takes the sign of the size, so it still points inwards when left and right have
  // changed places. Points along a side keep their order as long as the radius is at most half of
  // it.
  const [rx, ry] = [radius * Math.sign(w), radius * Math.sign(h)]
  const [kx, ky] = [ARC_HANDLE * rx, ARC_HANDLE * ry]
  return {
    vertices: [
      [left + rx, top],
      [right - rx, top],
      [right, top + ry],
      [right, bottom - ry],
      [right - rx, bottom],
      [left + rx, bottom],
      [left, bottom - ry],
      [left, top + ry],
    ],
    inTangents: [[-kx, 0], ORIGIN, [0, -ky], ORIGIN, [kx, 0], ORIGIN, [0, ky], ORIGIN],
    outTangents: [ORIGIN, [kx, 0], ORIGIN, [0, ky], ORIGIN, [-kx, 0], ORIGIN, [0, -ky]],
    closed: true,
  }
}

/** Corners on one or two rings, the first one straight up, then clockwise. */
const ring = (count: number, radiusOf: (index: number) => Vec2) =>
  polygon(
    Array.from({ length: count }, (_, index): Vec2 => {
      // The quarter turn back puts index 0 at the top. With four corners index 1 has the angle 0
      // and lies on the right.
      const angle = (2 * Math.PI * index) / count - Math.PI / 2
      const [rx, ry] = radiusOf(index)
      return [rx * Math.cos(angle), ry * Math.sin(angle)]
    }),
  )

/** A simple shape as a closed path of a size, around the origin. */
export function primitiveToPath(shape: ShapeDescription, [w, h]: readonly number[] = [0, 0]): BezierPath {
  // Width and height are halved, since the points are placed by their distance from the centre.
  const rx = w! / 2
  const ry = h! / 2
  const points = shape.points ?? 5
  switch (shape.type) {
    case 'rect':
      return rectPath(w!, h!)
    case 'ellipse':
      return ellipsePath(rx, ry)
    case 'polygon':
      return ring(points, () => [rx, ry])
    case 'star': {
      const ratio = shape.innerRatio ?? 0.5
      // Even corners lie on the outer ring and odd ones on the inner: five points make ten
      // corners, and a ratio of 0.5 turns a radius of 50 into 25.
      return ring(2 * points, (index) => (index % 2 ? [rx * ratio, ry * ratio] : [rx, ry]))
    }
  }
  // Types not handled above bring their own vertices, and the size plays no part. The points are
  // copied, so the path does not share them with the shape.
  const vertices = (shape.vertices ?? []).map(([x, y]): Vec2 => [x, y])
  const handles = (list: readonly Vec2[] | undefined) =>
    vertices.map((_, index): Vec2 => {
      // A missing handle becomes zero, so both lists come out as long as the vertices.
      const handle = list?.[index]
      return handle ? [handle[0], handle[1]] : ORIGIN
    })
  return {
    vertices,
    inTangents: handles(shape.inTangents),
    outTangents: handles(shape.outTangents),
    closed: shape.closed ?? true,
  }
}
