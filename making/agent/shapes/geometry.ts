import {
  type ClipShape,
  flattenPath,
  mat3Multiply,
  mat3Scale,
  mat3Translate,
  parseSvgPathData,
  svgPathData,
  transformPath,
} from '@/common/graphics'
import type { ShapeSpec } from './spec'

interface Span {
  middle: number
  size: number
}

/** A shape as its clip keeps it, around its own centre. */
export function clipShapeOf(spec: ShapeSpec): ClipShape {
  const { shapeType, w, h, points, innerRatio, roundness, pathData } = spec
  const outerRadius = Math.min(Math.abs(w), Math.abs(h)) / 2
  switch (shapeType) {
    case 'rectangle':
      return { shapeType, width: w, height: h, roundness }
    case 'ellipse':
      return { shapeType, radiusX: w / 2, radiusY: h / 2 }
    case 'polygon':
      return { shapeType, points, outerRadius }
    case 'star':
      return { shapeType, points, outerRadius, innerRadius: outerRadius * innerRatio }
    case 'line':
      return { shapeType, startPoint: { x: -w / 2, y: -h / 2 }, endPoint: { x: w / 2, y: h / 2 } }
    case 'path':
      return { shapeType, pathData, width: w, height: h }
  }
}

/** So far can a path's middle lie beside 0,0, in shares of its size, and still be drawn around it. */
const BESIDE = 0.25

/** A path with places of its own, such as an icon or an arrow that begins at 0,0, fitted into the box that was asked for. */
export function pathInBox(pathData: string, { w, h }: Pick<ShapeSpec, 'w' | 'h'>): string {
  const paths = parseSvgPathData(pathData) ?? []
  const points = paths.flatMap((path) => flattenPath(path, 0.1))
  if (points.length === 0) return pathData
  const [x, y] = ([0, 1] as const).map((axis) => {
    const places = points.map((point) => point[axis])
    const [low, high] = [Math.min(...places), Math.max(...places)]
    return { middle: (low + high) / 2, size: high - low }
  }) as [Span, Span]
  if ([x, y].every(({ middle, size }) => Math.abs(middle) <= BESIDE * size)) return pathData
  const scale = Math.min(w / x.size, h / y.size)
  if (!Number.isFinite(scale)) return pathData
  const matrix = mat3Multiply(mat3Scale(scale, scale), mat3Translate(-x.middle, -y.middle))
  return paths.map((path) => svgPathData(transformPath(path, matrix))).join(' ')
}

/** Paths are drawn by their own numbers, not by their box. */
export function resizedPath(pathData: string, x: number, y: number): string {
  const paths = x === 1 && y === 1 ? null : parseSvgPathData(pathData)
  if (!paths || !Number.isFinite(x * y)) return pathData
  return paths.map((path) => svgPathData(transformPath(path, mat3Scale(x, y)))).join(' ')
}
