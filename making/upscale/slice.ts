import { hundredths } from '@/common/basics'
import { cropOf } from '@/common/geometry'
import { clipPropertiesOf, type MediaItem, type TimelineClip } from '@/common/project'
import { evenSize, fitScale, type Size, shownScale, sourceSizeOf, type UpscaleNeedResult } from './need'

const MARGIN = 2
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
  props: { scale: number; posX: number; posY: number }
}

const MOVING = clipPropertiesOf('place', 'stretch')
const OTHERWISE_PLACED = ['flipH', 'flipV', ...clipPropertiesOf('space'), 'mask', 'clipRect', 'stabilize']
const isOn = (value: unknown) =>
  Boolean(value) && (typeof value !== 'object' || (value as { enabled?: boolean }).enabled !== false)
const isFilled = (list?: readonly unknown[] | null) => Boolean(list?.length)

/** What is measured on the whole picture would look different on a part of it. */
function needsWholePicture(clip: TimelineClip): boolean {
  const props = (clip.props ?? {}) as Record<string, unknown>
  const { rotation = 0, scaleX = 100, scaleY = 100, anchorX = 50, anchorY = 50, splitLayout = 'none' } = props
  return (
    Number(rotation) % 360 !== 0 ||
    isOn(props.bgBlur) ||
    MOVING.some((name) => isFilled((clip.keyframes as Record<string, unknown[]> | undefined)?.[name])) ||
    [scaleX, scaleY].some((scale) => scale !== 100 && scale !== 1) ||
    [anchorX, anchorY].some((anchor) => ![0, 0.5, 50].includes(Number(anchor))) ||
    splitLayout !== 'none' ||
    cropOf(clip.props ?? {}).some((side) => side > 0) ||
    OTHERWISE_PLACED.some((name) => isOn(props[name])) ||
    [clip.bezierMasks, clip.paintStrokes, clip.puppetPins, clip.effectInstances, clip.effects].some(
      isFilled,
    ) ||
    clip.stabilization?.status === 'applied' ||
    Boolean(clip.animation && Object.values(clip.animation).some(Boolean))
  )
}

const evenBelow = (value: number) => Math.floor(value / 2) * 2

/** The span of the source, along one side, that lies in the frame. */
function visibleSpan(source: number, canvas: number, position: number, shown: number) {
  const at = (place: number) => source / 2 + (place - canvas / 2 - position) / shown
  const from = evenBelow(Math.max(0, Math.floor(at(0)) - MARGIN))
  const length = evenBelow(Math.min(source, Math.ceil(at(canvas)) + MARGIN) - from)
  return { from, length, position: position + (from + length / 2 - source / 2) * shown }
}

/** The part of the source that the frame shows, when that is clearly less than all of it. */
export function visibleSlice(
  clip: TimelineClip,
  media: MediaItem | null | undefined,
  canvas: { width?: number; height?: number } | null | undefined,
  need: Pick<UpscaleNeedResult, 'factor'>,
): VisibleSliceResult | null {
  const source = sourceSizeOf(clip, media)
  if (!source || !canvas?.width || !canvas.height || needsWholePicture(clip)) return null
  const shown = shownScale(clip, source, canvas)
  const { posX = 0, posY = 0 } = clip.props ?? {}
  const across = visibleSpan(source.w, canvas.width, posX, shown)
  const down = visibleSpan(source.h, canvas.height, posY, shown)
  const [w, h] = [across.length, down.length]
  if (w < SMALLEST || h < SMALLEST || w * h >= source.w * source.h * LARGEST_SHARE) return null
  const factor = need.factor || shown
  const out: Size = { w: evenSize(w * factor), h: evenSize(h * factor) }
  return {
    x: across.from,
    y: down.from,
    w,
    h,
    shown,
    outW: out.w,
    outH: out.h,
    props: {
      scale: hundredths(((shown * w) / out.w / fitScale(clip, out, canvas)) * 100),
      posX: hundredths(across.position),
      posY: hundredths(down.position),
    },
  }
}
