import { hundredths, numberOr } from '@/common/basics'
import { type ClipRect, freePartOf } from '@/common/frame'
import { cropOf, type Insets, type Size } from '@/common/geometry'
import { type ClipProps, clipIs, type MediaItem, type TimelineClip } from '@/common/project'
import { fitOf } from './picture'
import { backThroughMatrix, savedPictureAt, throughMatrix } from './pictureAt'
import { newShapeOf } from './reframe'
import { steadyingOf } from './steady'

const ALL: ClipRect = { x: 0, y: 0, w: 100, h: 100 }

/**
 * What is seen of a clip's picture, in percent of the canvas, once its animation is through: the whole frame where
 * numbers can't say it, or where a clip that grows has no size yet.
 */
export function transformToClipRect(
  clip: TimelineClip,
  medium: MediaItem | null | undefined,
  frame: Size,
  time = clip.start,
): ClipRect {
  const place = savedPictureAt({ ...clip, animation: undefined }, medium, frame, time)
  if (!place) return ALL
  const { x0, x1, y0, y1 } = place.seen
  const corners = [x0, x1].flatMap((x) => [y0, y1].map((y) => throughMatrix(place.matrix, { x, y })))
  const span = (axis: 'x' | 'y', length: number) => {
    const places = corners.map((corner) => corner[axis])
    const [low, high] = [Math.min(...places), Math.max(...places)]
    return [hundredths(50 + (100 * low) / length), hundredths((100 * (high - low)) / length)] as const
  }
  const [x, w] = span('x', frame.width)
  const [y, h] = span('y', frame.height)
  return w && h ? { x, y, w, h } : ALL
}

/** Share of a picture by which its box may reach over it. */
const NEARLY = 0.01

/** What a still picture has outside of a box, in shares of its sides; null where it doesn't fill that, or is turned. */
function sidesOutside(
  box: ClipRect,
  clip: TimelineClip,
  medium: MediaItem | null | undefined,
  frame: Size,
): Insets | null {
  const place = savedPictureAt({ ...clip, keyframes: undefined, animation: undefined }, medium, frame)
  const back = place && backThroughMatrix(place.matrix)
  if (!back) return null
  const corners = [0, 1].flatMap((x) =>
    [0, 1].map((y) =>
      back({
        x: ((box.x + x * box.w) / 100 - 0.5) * frame.width,
        y: ((box.y + y * box.h) / 100 - 0.5) * frame.height,
      }),
    ),
  )
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)]
  const isTurned = Math.abs(xs[0]! - xs[1]!) > NEARLY
  const sides: Insets = [Math.min(...ys), 1 - Math.max(...xs), 1 - Math.max(...ys), Math.min(...xs)]
  return isTurned || sides.some((side) => side < -NEARLY) ? null : sides
}

/**
 * What frees a small picture from the box of the frame that it is limited to: that has one place, and the picture moves
 * on. One that covers more than its box is cropped to it instead, and so doesn't grow.
 */
export function withoutBox(clip: TimelineClip, medium: MediaItem | null | undefined, frame: Size): ClipProps {
  const box = freePartOf(clip.props)
  if (!box) return {}
  const free = { clipRect: undefined }
  const isPlain =
    clipIs(clip, 'cropped') && fitOf(clip) === 'contain' && !newShapeOf(clip) && !steadyingOf(clip)
  if (!isPlain) return free
  // One that grows on its way was laid into its box as small as it fills that.
  const zoom = clip.keyframes?.scale?.map(({ value }) => Number(value)).toSorted((a, b) => a - b)
  const sizes = zoom?.length ? zoom : [numberOr(clip.props?.scale, 100)]
  const sides = sizes
    .map((scale) => sidesOutside(box, { ...clip, props: { ...clip.props, scale } }, medium, frame))
    .find((found) => found !== null)
  if (!sides) return free
  const [cropTop, cropRight, cropBottom, cropLeft] = cropOf(clip.props ?? {}).map((old, side) =>
    Math.max(old, hundredths(100 * sides[side]!)),
  )
  return { ...free, cropTop, cropRight, cropBottom, cropLeft }
}
