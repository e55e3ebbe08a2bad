/*
 * Turns the settings of a shape into path text, with a builder for each kind of shape picked from
 * a table. Built-in shapes lie around 0,0 with y pointing down, while a free path keeps its own
 * coordinates. Sizes of 0 count as missing and take a default. What can't be drawn becomes a lone
 * move, so callers get a path in any case.
 */
import { type ClipShape, parseSvgPathData, svgPathData } from '@/common/graphics'
import { isShapeType, type Point, type ShapeType } from '@/common/project'
import { pair, pointBetween } from './pathText'

/** A quarter of a circle as a cubic curve. */
const QUARTER = 0.5522847498

export const NO_PATH = 'M0,0'

const MOST_CORNERS = 1000

/** Corners of a polygon or star, the first one straight above the middle. */
function cornersOf(shape: ClipShape): Point[] {
  const isStar = shape.shapeType === 'star'
  // A star of 5 points has 10 corners, 36 degrees apart, with outer and inner ones in turn. A
  // negative number leaves no corners.
  const points = Math.min(MOST_CORNERS, Math.round(shape.points || (isStar ? 5 : 6)))
  const count = isStar ? 2 * points : points
  const outer = shape.outerRadius || 60
  const inner = shape.innerRadius || 25
  return Array.from({ length: Math.max(0, count) }, (_, k) => {
    const angle = (k * 2 * Math.PI) / count - Math.PI / 2
    const radius = isStar && k % 2 ? inner : outer
    return { x: radius * Math.cos(angle), y: radius * Math.sin(angle) }
  })
}

/**
 * Rounding cuts a corner on both edges and bends between the cuts with the corner as both control
 * points. Roundness 100 cuts at the middle of an edge, where neighbouring bends meet. A hexagon of
 * radius 60 has edges of 60, so roundness 50 cuts 15 from the corner.
 */
function cornerPath(shape: ClipShape): string {
  const corners = cornersOf(shape)
  const outer = (shape.outerRoundness || 0) / 100
  const inner = (shape.innerRoundness || 0) / 100
  const parts = corners.map((corner, k) => {
    const letter = k === 0 ? 'M' : 'L'
    const roundness = shape.shapeType === 'star' && k % 2 ? inner : outer
    if (!roundness) return `${letter}${pair(corner)} `
    const before = pointBetween(corner, corners.at(k - 1)!, roundness * 0.5)
    const after = pointBetween(corner, corners[(k + 1) % corners.length]!, roundness * 0.5)
    return `${letter}${pair(before)} C${pair(corner)} ${pair(corner)} ${pair(after)} `
  })
  return `${parts.join('')}Z`
}

/** Icons from elsewhere have arcs and smooth curves; whatever bends or trims a path knows plain ones only. */
const withPlainCurves = (path: string) =>
  (/[ast]/i.test(path) && parseSvgPathData(path)?.map(svgPathData).join(' ')) || path

const OUTLINES: Readonly<Record<ShapeType, (shape: ClipShape) => string>> = {
  rectangle({ width, height }) {
    const [x, y] = [(width || 100) / 2, (height || 100) / 2]
    return `M${-x},${-y} L${x},${-y} L${x},${y} L${-x},${y} Z`
  },
  ellipse({ width, height, radiusX, radiusY }) {
    const rx = radiusX || (width || 100) / 2
    const ry = radiusY || (height || 100) / 2
    // With a radius of 50 the control points lie about 27.6 from the axes.
    const [kx, ky] = [rx * QUARTER, ry * QUARTER]
    return [
      `M0,${-ry}`,
      `C${kx},${-ry} ${rx},${-ky} ${rx},0`,
      `C${rx},${ky} ${kx},${ry} 0,${ry}`,
      `C${-kx},${ry} ${-rx},${ky} ${-rx},0`,
      `C${-rx},${-ky} ${-kx},${-ry} 0,${-ry} Z`,
    ].join(' ')
  },
  polygon: cornerPath,
  star: cornerPath,
  // Stays open, without a Z: `Stroke` tells by that letter whether an outline has an inside.
  line(shape) {
    const [from, to] = [shape.startPoint ?? { x: -200, y: 0 }, shape.endPoint ?? { x: 200, y: 0 }]
    return `M${from.x},${from.y} L${to.x},${to.y}`
  },
  path: ({ pathData }) => (pathData ? withPlainCurves(pathData) : NO_PATH),
}

/** The outline of a shape around the middle. */
export function shapeToPathData(shape: ClipShape): string {
  // A missing kind means a rectangle, an unknown one draws nothing.
  const kind = shape.shapeType || 'rectangle'
  return isShapeType(kind) ? OUTLINES[kind](shape) : NO_PATH
}
