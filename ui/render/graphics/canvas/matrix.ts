/*
 * Converts between matrices listed row by row, with the shift at indices 2 and 5, and the
 * transform of a canvas.
 */
import type { Mat3 } from '@/common/graphics'
import type { DrawContext } from './canvas'

/** Canvases list a matrix column by column. */
export const setMatrix = (context: DrawContext, m: Mat3) =>
  context.setTransform(m[0], m[3], m[1], m[4], m[2], m[5])

const matrixFromCanvas = ({ a, b, c, d, e, f }: DOMMatrix): Mat3 => [a, c, e, b, d, f, 0, 0, 1]

export const matrixOf = (context: DrawContext) => matrixFromCanvas(context.getTransform())
