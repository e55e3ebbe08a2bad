/*
 * Builds the picture of one fill whose shapes are subtracted, intersected, excluded or joined, and
 * lays it on the target. Painting walks the merge tree by recursion: a scratch canvas is taken for
 * a depth, paths are filled or nested results copied onto it, and the finished pixels go down to
 * the canvas below. The work is confined to a region found once in the constructor; without a
 * region or a merge tree nothing is drawn.
 */
import {
  type Bounds,
  drawsBounds,
  type FillPaint,
  type Mat3,
  type MergeMode,
  type MergeTree,
  type ShapeDraw,
} from '@/common/graphics'
import { canvasPath, context2d, type DrawCanvas, type DrawContext, resetContext, setMatrix } from '../canvas'
import { paintStyle } from './paint'

export type Scratch = (name: string, width: number, height: number) => DrawCanvas

const OPERATIONS: Readonly<Record<Exclude<MergeMode, 'add'>, GlobalCompositeOperation>> = {
  subtract: 'destination-out',
  intersect: 'destination-in',
  exclude: 'xor',
}

/** The pixels that a draw can touch, a little more than it covers. */
function regionOf(draw: ShapeDraw, matrix: Mat3, { width, height }: DrawCanvas): Bounds | null {
  const bounds = drawsBounds([{ ...draw, matrix }])
  if (!bounds) return null
  // Bounds from x 10.4 with a width of 5 give 10 - 2 = 8 on the left and 16 + 2 = 18 on the right,
  // so w is 10. A draw that lies wholly outside the canvas ends without width or height and gives
  // null.
  const x = Math.max(0, Math.floor(bounds.x) - 2)
  const y = Math.max(0, Math.floor(bounds.y) - 2)
  const w = Math.min(width, Math.ceil(bounds.x + bounds.w) + 2) - x
  const h = Math.min(height, Math.ceil(bounds.y + bounds.h) + 2) - y
  return w > 0 && h > 0 ? { x, y, w, h } : null
}

/** Fills shapes that are cut out of each other, joined or crossed. */
export class MergedFill {
  private readonly region: Bounds | null

  constructor(
    private readonly draw: ShapeDraw & { paint: FillPaint },
    private readonly matrix: Mat3,
    private readonly target: DrawCanvas,
    private readonly scratch: Scratch,
  ) {
    this.region = regionOf(draw, matrix, target)
  }

  paint(context: DrawContext, alpha: number) {
    if (!this.region || !this.draw.merge) return
    const canvas = this.tree(this.draw.merge, 0)
    context.save()
    resetContext(context)
    // The parts are filled without this alpha, so it falls once on the merged picture and overlaps
    // do not add up.
    context.globalAlpha = alpha
    this.copy(context, canvas)
    context.restore()
  }

  /**
   * Expects a context in pixel coordinates. The clip is needed because scratch canvases are
   * cleared in the region alone, so old pixels may lie around it.
   */
  private copy(context: DrawContext, canvas: DrawCanvas) {
    const { x, y, w, h } = this.region!
    context.save()
    context.beginPath()
    context.rect(x, y, w, h)
    context.clip()
    context.drawImage(canvas, 0, 0)
    context.restore()
  }

  private level(depth: number): DrawCanvas {
    const { width, height } = this.target
    const canvas = this.scratch(`shapeMerge${depth}`, width, height)
    const context = context2d(canvas)
    resetContext(context)
    const { x, y, w, h } = this.region!
    context.clearRect(x, y, w, h)
    return canvas
  }

  private part(part: number | MergeTree, canvas: DrawCanvas, depth: number) {
    const context = context2d(canvas)
    if (typeof part === 'object') {
      resetContext(context)
      this.copy(context, this.tree(part, depth + 1))
      return
    }
    const path = this.draw.paths[part]
    if (!path?.vertices.length) return
    context.save()
    setMatrix(context, this.matrix)
    context.fillStyle = paintStyle(context, this.draw.paint)
    context.fill(canvasPath([path]), this.draw.paint.rule)
    context.restore()
  }

  /** The last shape is the one that the others work on, all together. */
  private tree({ mode, parts }: MergeTree, depth: number): DrawCanvas {
    const canvas = this.level(depth)
    const others = mode === 'add' ? parts : parts.slice(0, -1)
    // The last shape has to be finished before the next level is asked for: a tree nested in it is
    // drawn on that same canvas, which is then cleared for the others.
    if (mode !== 'add') this.part(parts.at(-1)!, canvas, depth)
    if (others.length === 0) return canvas
    const top = mode === 'add' ? canvas : this.level(depth + 1)
    for (const part of others.toReversed()) this.part(part, top, mode === 'add' ? depth : depth + 1)
    if (mode === 'add') return canvas
    const context = context2d(canvas)
    resetContext(context)
    // For A, B and C with intersect, A and B were joined on the upper canvas, and C now keeps what
    // lies in either of them.
    context.globalCompositeOperation = OPERATIONS[mode]
    this.copy(context, top)
    resetContext(context)
    return canvas
  }
}
