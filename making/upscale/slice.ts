import { clamp, hundredths } from '@/common/basics'
import type { SimpleColor } from '@/common/effects'
import { savedPictureAt, throughMatrix } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'
import { isEmpty, isOnlyPlaced, withoutColours } from '@/common/timeline'
import { evenSize, fitScale, type Size, sourceSizeOf, type UpscaleNeedResult } from './need'

const MARGIN = 2
const ROUNDING = 0.01
/** Pixels of the frame by which a corner may miss its place: sizes of films are even. */
const LARGEST_SHIFT = 3
const SMALLEST = 16
/** Of the source's area; a larger part saves nothing. */
const LARGEST_SHARE = 0.9

export interface VisibleSliceResult {
  /** In pixels of the source. */
  x: number
  y: number
  w: number
  h: number
  shown: number
  outW: number
  outH: number
  /** Where the slice has to lie so that nothing moves. */
  props: { scale: number; posX: number; posY: number; fitMode?: 'contain'; fitX?: number; fitY?: number }
}

/** A grade is the same on a part of the picture, unless it looks at more than one colour at a time. */
const hasPlainColours = ({ effectInstances, props }: TimelineClip) =>
  isEmpty(effectInstances) && isEmpty((props?.simpleColor as SimpleColor | undefined)?.adjust?.effects)

/**
 * Whether a clip is a piece of picture and no more: all else was measured on the whole picture, and would look
 * different on a part.
 */
function isPlainPicture({ props = {}, ...clip }: TimelineClip): boolean {
  const { fitMode: _, fitX: __, fitY: ___, rotation = 0, ...rest } = props
  return (
    Number(rotation) % 360 === 0 &&
    isEmpty(clip.keyframes) &&
    hasPlainColours({ ...clip, props }) &&
    isOnlyPlaced({
      ...withoutColours({ ...clip, props: rest }),
      // Which pictures are played, not how they lie.
      timeRemap: undefined,
      isReversed: undefined,
      reversedMediaPath: undefined,
      frameBlending: undefined,
      reversedSourceIn: undefined,
      reversedSourceOut: undefined,
    })
  )
}

const evenBelow = (value: number) => Math.floor(value / 2) * 2

/**
 * The span of the source, along one side, that lies in the frame. `middle` is where the source's own lies, from the
 * frame's; `seen` the part of it that is drawn at all. Nothing where that ends inside of the frame: a new picture would
 * end elsewhere.
 */
function visibleSpan(
  source: number,
  canvas: number,
  middle: number,
  shown: number,
  seen: readonly [number, number],
) {
  const at = (place: number) => source / 2 + (place - canvas / 2 - middle) / shown
  const [first, last] = [Math.max(0, at(0)), Math.min(source, at(canvas))]
  if (seen[0] * source > first + ROUNDING || seen[1] * source < last - ROUNDING) return null
  const from = evenBelow(Math.max(0, Math.floor(first) - MARGIN))
  const end = Math.min(source, Math.ceil(last) + MARGIN)
  const length = evenBelow(end - from)
  // The last line of an odd size would be missing.
  if (from + length < last - ROUNDING) return null
  const room = length - (last - first)
  return {
    from,
    length,
    position: middle + (from + length / 2 - source / 2) * shown,
    /** Which part of the span the frame shows, in percent of what lies beyond its edges. */
    part: room > ROUNDING ? hundredths(clamp((100 * (first - from)) / room, 0, 100)) : 50,
  }
}

/** Whether an edge that reached the frame's own still does, both from its middle: else a line of the ground shows. */
const goesOnCovering = (was: number, is: number, length: number) =>
  Math.abs(was) < length / 2 - ROUNDING || Math.abs(is) >= length / 2 - ROUNDING

/** The part of the source that the frame shows, when that is clearly less than all of it. */
export function visibleSlice(
  clip: TimelineClip,
  media: MediaItem | null | undefined,
  canvas: { width?: number; height?: number } | null | undefined,
  need: Pick<UpscaleNeedResult, 'factor'>,
): VisibleSliceResult | null {
  const source = sourceSizeOf(clip, media)
  if (!source || !canvas?.width || !canvas.height || !isPlainPicture(clip)) return null
  const frame = { width: canvas.width, height: canvas.height }
  const medium = { ...media, width: source.w, height: source.h } as MediaItem
  const picture = savedPictureAt(clip, medium, frame)
  if (!picture) return null
  const { matrix, seen } = picture
  const shown = matrix[0]! / source.w
  // Mirrored, or stretched.
  if (!(shown > 0) || Math.abs(matrix[5]! / source.h - shown) > 1e-6) return null
  const middle = throughMatrix(matrix, { x: 0.5, y: 0.5 })
  const across = visibleSpan(source.w, frame.width, middle.x, shown, [seen.x0, seen.x1])
  const down = visibleSpan(source.h, frame.height, middle.y, shown, [seen.y0, seen.y1])
  if (!across || !down) return null
  const [w, h] = [across.length, down.length]
  if (w < SMALLEST || h < SMALLEST || w * h >= source.w * source.h * LARGEST_SHARE) return null
  const factor = need.factor || shown
  const out: Size = { w: evenSize(w * factor), h: evenSize(h * factor) }
  const [x, y] = [across.from, down.from]
  /** Whatever else moves the clip moves a part of its picture by another way. */
  const staysInPlace = (props: VisibleSliceResult['props']) => {
    const placed = { ...clip, props: { ...clip.props, ...props } }
    const after = savedPictureAt(placed, { ...medium, width: out.w, height: out.h }, frame)
    return [0, 1].every((end) => {
      const was = throughMatrix(matrix, { x: (x + end * w) / source.w, y: (y + end * h) / source.h })
      const is = after && throughMatrix(after.matrix, { x: end, y: end })
      return (
        is &&
        Math.hypot(is.x - was.x, is.y - was.y) < LARGEST_SHIFT &&
        goesOnCovering(was.x, is.x, frame.width) &&
        goesOnCovering(was.y, is.y, frame.height)
      )
    })
  }
  const { fitMode, scale = 100, posX = 0, posY = 0 } = clip.props ?? {}
  const fills = fitMode === 'cover'
  const size = (shown / fitScale({}, out, canvas)) * 100
  const inPlace = (scale: number): VisibleSliceResult['props'] => ({
    scale,
    posX: hundredths(across.position),
    posY: hundredths(down.position),
    // All of the new picture is the part that was seen, so nothing more is cut off.
    ...(fills && { fitMode: 'contain' }),
  })
  const props = [
    // What only fills the frame goes on doing so, also in a film of another format.
    ...(fills && scale === 100 && !posX && !posY
      ? [{ scale, posX, posY, fitX: across.part, fitY: down.part }]
      : []),
    inPlace(hundredths((size * w) / out.w)),
    inPlace(Math.ceil(size * Math.max(w / out.w, h / out.h) * 100) / 100),
  ].find(staysInPlace)
  return props ? { x, y, w, h, shown, outW: out.w, outH: out.h, props } : null
}
