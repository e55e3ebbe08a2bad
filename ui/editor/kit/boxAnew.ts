import { hundredths, numberOr } from '@/common/basics'
import { normalizeClipRect } from '@/common/frame'
import type { Size } from '@/common/geometry'
import { fitOf, isInFrame } from '@/common/layout'
import { boxProps } from '@/common/plan/box'
import type { MediaItem, TimelineClip } from '@/common/project'
import type { Laid } from './looks'
import type { Frames } from './newFormat'

/** Percent or pixels by which a clip may miss its place. */
const ROUNDING = 1
/** Percent of the frame; a smaller picture lies within another one, and isn't cut to fill its box. */
const SMALLEST_TILE = 50

/**
 * How a picture that a plan laid over a large box of the frame covers it in a frame of another size; null for all
 * others. A box that people draw, often for its round corners, only limits what is seen.
 */
export function boxAnew(
  clip: TimelineClip,
  medium: MediaItem | undefined,
  { from, to }: Frames,
): Laid | null {
  const { props = {}, keyframes = {} } = clip
  const box = normalizeClipRect(props.clipRect)
  const isPicture = clip.type === 'video' || clip.type === 'image'
  const isMoving = keyframes.posX?.length || keyframes.posY?.length || keyframes.rotation?.length
  const isOfPlan = clip.planName !== undefined && !box?.r
  const isTile = isOfPlan && box && (box.w >= SMALLEST_TILE || box.h >= SMALLEST_TILE)
  if (!isTile || !medium || !isPicture || !isInFrame(clip) || isMoving || fitOf(clip) === 'cover') return null
  const propsIn = ({ width, height }: Size) => {
    const { scale, posX, posY } = boxProps({ canvasWidth: width, canvasHeight: height }, medium, box, clip)
    return { scale: Number(scale), posX: Number(posX), posY: Number(posY) }
  }
  const [before, after] = [propsIn(from), propsIn(to)]
  const now = {
    scale: numberOr(props.scale, 100),
    posX: numberOr(props.posX, 0),
    posY: numberOr(props.posY, 0),
  }
  const isLaid = (['scale', 'posX', 'posY'] as const).every(
    (name) => Math.abs(now[name] - before[name]) <= ROUNDING,
  )
  if (!isLaid) return null
  const zoom = keyframes.scale?.map((keyframe) => ({
    ...keyframe,
    value: hundredths((Number(keyframe.value) * after.scale) / before.scale),
  }))
  return { props: after, keyframes: zoom?.length ? { scale: zoom } : {} }
}
