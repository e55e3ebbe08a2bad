/*
 * Evaluates the contents of a shape layer at one time and turns what is visible into property sets
 * for path clips. Draws that share an outline and a matrix are gathered in runs, and each run
 * gives one clip with the fills and strokes found in it. The matrix is worked into the path data,
 * so stroke widths and dashes have to be scaled on their own. Of the layer's transform only the
 * anchor is used here: it becomes the origin of the outline.
 */
import { inRuns } from '@/common/basics'
import { evaluateShapeContents, type ShapeDraw } from '../evaluate'
import { type Mat3, mat3Translate } from '../evaluate/matrix'
import type { ShapePaint } from '../evaluate/paint'
import { transformPath } from '../evaluate/pathStore'
import { valuesEqual } from '../model/checks'
import type { GraphicLayer } from '../model/types'
import { pathHalfExtent } from '../path/extent'
import { svgPathData } from '../path/svg'
import { contentsOf, withMigratedContents } from '../shapes/legacy'
import { anchorAt } from './anchor'

/** Paints that draw the very same outline belong to one clip. */
const isSameOutline = ([first]: readonly ShapeDraw[], { paths, matrix }: ShapeDraw) =>
  valuesEqual(first!.paths, paths) && valuesEqual(first!.matrix, matrix)

/**
 * Rounded to hundredths: 0.5 of a layer and 0.25 of a paint give 0.13. A product under 0.005
 * becomes 0, and isVisible then drops the draw.
 */
const opacityOf = ({ opacity, paint }: ShapeDraw) => Math.round(opacity * paint.opacity * 100) / 100

const fillOf = (draw: ShapeDraw) => ({ type: 'solid', color: draw.paint.color, opacity: opacityOf(draw) })

/**
 * The cast holds only for stroke paints, so callers have to filter by paint type first, as
 * shapeLooks does.
 */
const strokeOf = (draw: ShapeDraw, scale: number) => {
  const paint = draw.paint as Extract<ShapePaint, { type: 'stroke' }>
  return {
    color: paint.color,
    width: paint.width * scale,
    opacity: opacityOf(draw),
    lineCap: paint.cap,
    lineJoin: paint.join,
    ...(paint.dashes.length > 0 && {
      dashArray: paint.dashes.map((dash) => dash * scale),
      dashOffset: paint.dashOffset * scale,
    }),
  }
}

/**
 * The root of the factor by which the matrix changes areas: 2 across and 8 down give 4. A stroke
 * has just one width, so an uneven scale is averaged in this way; the absolute value keeps
 * mirrored matrices from giving NaN.
 */
const sizeOfMatrix = ([a, b, , d, e]: Mat3) => Math.sqrt(Math.abs(a * e - b * d))

const isVisible = (draw: ShapeDraw) =>
  opacityOf(draw) > 0 && (draw.paint.type === 'fill' || draw.paint.width > 0) && draw.paths.length > 0

/**
 * How a shape layer looks at one moment, as the properties of shape clips, the lowest first; null for gradients and
 * merged paths, which clips have in another way or not at all.
 */
export function shapeLooks(layer: GraphicLayer, t: number): Record<string, unknown>[] | null {
  const contents = contentsOf(withMigratedContents(layer))
  // An empty list says that there is nothing to draw, which callers must tell apart from null.
  if (!contents) return []
  const draws = evaluateShapeContents(contents, t).filter(isVisible)
  // Checked after the filter, so a gradient that is fully transparent doesn't rule out clips for
  // the rest.
  if (draws.some(({ paint, merge }) => paint.gradient || merge)) return null
  const anchor = anchorAt(layer, t)
  const shift = mat3Translate(-anchor[0], -anchor[1])
  return inRuns(draws, isSameOutline).map((same): Record<string, unknown> => {
    const { paths, matrix } = same[0]!
    // The matrix comes first because the anchor is given in the layer's coordinates, not in those
    // of a nested group.
    const outline = paths.map((path) => transformPath(transformPath(path, matrix), shift))
    const size = outline.map(pathHalfExtent)
    const fills = same.filter(({ paint }) => paint.type === 'fill').map(fillOf)
    const scale = sizeOfMatrix(matrix)
    const strokes = same.filter(({ paint }) => paint.type === 'stroke').map((draw) => strokeOf(draw, scale))
    // The first fill and the first stroke stand alone, and both lists are added once either has
    // more than one entry. isVisible lets no draw without paths through, so Math.max has at least
    // one size to compare.
    return {
      shape: {
        shapeType: 'path',
        pathData: outline.map(svgPathData).join(' '),
        width: Math.max(...size.map(([w]) => w)),
        height: Math.max(...size.map(([, h]) => h)),
      },
      fill: fills[0] ?? { type: 'none' },
      ...(strokes[0] && { stroke: strokes[0] }),
      ...((fills.length > 1 || strokes.length > 1) && { fills, strokes }),
    }
  })
}
