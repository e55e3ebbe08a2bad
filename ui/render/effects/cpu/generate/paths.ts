import { flattenPath } from '@/common/graphics'
import type { Point } from '@/common/project'
import { maskPath } from '../../../geometry'
import { canvasOf, type EffectCanvas, emptyCanvas, pixelsOf } from '../../canvas'
import { filmScale, seenAt } from '../../ownPicture'
import { traceArcLengthPrefix, traceArcLengthSegment } from '../../strokes'
import type { EffectFrame, EffectIn, Pixels } from '../../types'

const STEPS = 24

function lengthsOf(points: readonly Point[]): number[] {
  let length = 0
  return points.map(
    ({ x, y }, k) => (length += k ? Math.hypot(x - points[k - 1]!.x, y - points[k - 1]!.y) : 0),
  )
}

/** A line without corners from the first point to the last, which misses those between by no more than `missed`. */
function rounded(points: readonly Point[], missed: number): Point[] {
  const line = points.slice(0, 1)
  for (let k = 1; k + 1 < points.length; k++) {
    const corner = points[k]!
    const wayTo = ({ x, y }: Point) => ({ x: x - corner.x, y: y - corner.y })
    const [from, to] = [wayTo(points[k - 1]!), wayTo(points[k + 1]!)]
    const part = Math.min(0.5, (4 * missed) / Math.hypot(from.x + to.x, from.y + to.y))
    for (let step = 0; step <= STEPS; step++) {
      const t = step / STEPS
      const at = (axis: 'x' | 'y') => corner[axis] + part * ((1 - t) ** 2 * from[axis] + t * t * to[axis])
      line.push({ x: at('x'), y: at('y') })
    }
  }
  return [...line, points.at(-1)!]
}

/** Where a stroke lies: over the picture, behind it, or instead of it, with the picture in its shape. */
function drawStroke(
  image: Pixels,
  paintStyle: string,
  color: string,
  stroke: (context: EffectCanvas) => void,
): Pixels {
  const context = paintStyle === 'over' ? canvasOf(image) : emptyCanvas(image.width, image.height)
  context.strokeStyle = color
  context.shadowColor = color
  context.lineCap = 'round'
  context.lineJoin = 'round'
  stroke(context)
  context.shadowColor = 'transparent'
  context.globalAlpha = 1
  if (paintStyle === 'behind' || paintStyle === 'reveal') {
    context.globalCompositeOperation = paintStyle === 'behind' ? 'source-over' : 'source-in'
    context.drawImage(canvasOf(image).canvas, 0, 0)
  }
  return pixelsOf(context)
}

interface WriteOn {
  color: string
  strokeWidth: number
  completion: number
  startPoint: Point
  endPoint: Point
  opacity: number
  hardness: number
  paintStyle: string
  /** Pixels of the picture in its full size. */
  pathPoints: readonly Point[]
  /** Width and height of that picture; it may lie larger or smaller in its frame by now. */
  pathSize?: readonly number[]
  /** Whether the points count from the clip's middle and go with it. */
  pathOnClip?: boolean
}

/** Where the stroke runs, in pixels of the drawn picture. */
export function writtenLine(
  {
    pathPoints,
    pathSize = [],
    pathOnClip,
    startPoint,
    endPoint,
  }: Pick<WriteOn, 'pathPoints' | 'pathSize' | 'pathOnClip' | 'startPoint' | 'endPoint'>,
  image: Pick<Pixels, 'width' | 'height'>,
  frame: Pick<EffectFrame, 'scale' | 'finer' | 'placeOnClip'>,
): Point[] {
  if (pathPoints.length < 2) return [startPoint, endPoint]
  const scale = filmScale(frame)
  const { width, height } = image
  const [wide = width / scale, high = height / scale] = pathSize
  const pixel = Math.min(width, height) / scale / Math.min(wide, high)
  const [left, top] = pathOnClip ? [0, 0] : [wide / 2, high / 2]
  const where = { scale, placeOnClip: pathOnClip ? frame.placeOnClip : undefined }
  const placed = ({ x, y }: Point) => seenAt(image, where, { x: (x - left) * pixel, y: (y - top) * pixel })
  return rounded(pathPoints.map(placed), 4 * scale)
}

/** How much larger than by itself a clip is seen. */
function zoomOf({ placeOnClip }: EffectFrame): number {
  const [middle, beside] = [0, 1].map((x) => placeOnClip?.({ x, y: 0 }) ?? { x, y: 0 }) as [Point, Point]
  return Math.hypot(beside.x - middle.x, beside.y - middle.y)
}

/** A stroke that is drawn while `completion` grows. */
export function applyStrokeWriteOn(image: Pixels, params: WriteOn, frame: EffectFrame): Pixels {
  const { completion, opacity, hardness } = params
  if (completion <= 0 || opacity <= 0) return image
  const points = writtenLine(params, image, frame)
  const lengths = lengthsOf(points)
  const strokeWidth = params.strokeWidth * (params.pathOnClip ? zoomOf(frame) : 1)
  return drawStroke(image, params.paintStyle, params.color, (context) => {
    context.globalAlpha = opacity / 100
    context.lineWidth = strokeWidth
    context.shadowBlur = ((100 - hardness) / 50) * strokeWidth
    traceArcLengthPrefix(context, points, lengths, (lengths.at(-1)! * completion) / 100)
    // A rounded line is done in the middle of its last piece.
    if (completion >= 100) context.lineTo(points.at(-1)!.x, points.at(-1)!.y)
    context.stroke()
  })
}

/** A stroke along one of the clip's masks. */
export const applyStrokeReveal: EffectIn<'stroke-reveal'> = (
  image,
  { maskIndex, start, end, strokeWidth, color, opacity, spacing, paintStyle },
  { bezierMasks },
) => {
  const mask = bezierMasks?.[Math.round(maskIndex)]
  if (!mask || mask.vertices.length < 2 || start >= end || opacity <= 0) return image
  const points = flattenPath(maskPath(mask.vertices, mask.closed, image)).map(([x, y]) => ({ x, y }))
  const lengths = lengthsOf(points)
  const whole = lengths.at(-1)!
  return drawStroke(image, paintStyle, color, (context) => {
    context.globalAlpha = opacity / 100
    context.lineWidth = strokeWidth
    // Round ends reach into the gaps.
    if (spacing > 0) context.setLineDash([strokeWidth, spacing + strokeWidth])
    traceArcLengthSegment(context, points, lengths, (whole * start) / 100, (whole * end) / 100)
    context.stroke()
  })
}
