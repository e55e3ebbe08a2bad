import { tenths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { marginFor, type ResponsivePlacement } from '@/common/frame'
import { cropOf, type Size } from '@/common/geometry'
import { keyframeValueAt } from '@/common/keyframes'
import { fittedPicture, savedPictureAt, throughMatrix, withoutBox } from '@/common/layout'
import { FRAME_PLACES, type MediaItem, type Point, type TimelineClip } from '@/common/project'
import { sizeOf } from './heldInFormat'

type AnchorX = 'left' | 'center' | 'right'
type AnchorY = 'top' | 'center' | 'bottom'

export interface ResponsivePin {
  anchorX: AnchorX
  anchorY: AnchorY
  pin: string
  label: string
}

const pin = (anchorX: AnchorX, anchorY: AnchorY, id: string, label: string): ResponsivePin => ({
  anchorX,
  anchorY,
  pin: id,
  label,
})

/** Row by row. */
export const RESPONSIVE_PINS: readonly ResponsivePin[] = [
  pin('left', 'top', 'topLeft', 'Oben links'),
  pin('center', 'top', 'topCenter', 'Oben mittig'),
  pin('right', 'top', 'topRight', 'Oben rechts'),
  pin('left', 'center', 'middleLeft', 'Mitte links'),
  pin('center', 'center', 'center', 'Mitte'),
  pin('right', 'center', 'middleRight', 'Mitte rechts'),
  pin('left', 'bottom', 'bottomLeft', 'Unten links'),
  pin('center', 'bottom', 'bottomCenter', 'Unten mittig'),
  pin('right', 'bottom', 'bottomRight', 'Unten rechts'),
]

export const DEFAULT_PLACEMENT = {
  anchorX: 'center',
  anchorY: 'center',
  marginX: 0,
  marginY: 0,
  scaleWithCanvas: false,
  relativeTo: 'canvas',
} as const

/** How far the middle of what is seen of a cropped picture lies from the clip's own, also where that is turned. */
function asideOf(clip: TimelineClip, medium: MediaItem | undefined, canvas: Size, time: number): Point {
  const isCropped = cropOf(clip.props ?? {}).some(Boolean)
  const place = isCropped ? savedPictureAt(clip, medium, canvas, time) : null
  if (!place || !medium?.width || !medium.height) return { x: 0, y: 0 }
  const { x0, y0, x1, y1 } = place.seen
  const { width, height } = medium
  const whole = fittedPicture(clip, { width, height }, canvas)
  const middle = throughMatrix(place.matrix, {
    x: 0.5 - whole.x / whole.width,
    y: 0.5 - whole.y / whole.height,
  })
  const seen = throughMatrix(place.matrix, { x: (x0 + x1) / 2, y: (y0 + y1) / 2 })
  return { x: seen.x - middle.x, y: seen.y - middle.y }
}

/**
 * Holds a clip at one of the places, there instead of at its own. `drawn` is how large it is seen now, in canvas pixels; a
 * distance that people have set stays. One that moves is there at a time of the timeline, and keeps its way.
 */
export function planPin(
  clip: TimelineClip,
  { anchorX, anchorY, pin }: ResponsivePin,
  drawn: Size | null,
  canvas: Size,
  time: number,
  medium?: MediaItem,
): EditorAction[] {
  const { id, props, keyframes = {}, start } = clip
  const stored = props?.responsive as ResponsivePlacement | undefined
  const own = stored?.isFitted ? undefined : stored
  const picture = medium?.width && medium.height ? { width: medium.width, height: medium.height } : canvas
  const isDrawn = clip.type === 'shape' || clip.type === 'sticker'
  const { width, height } =
    drawn ?? sizeOf({ ...clip, props: { ...props, rotation: 0 } }, isDrawn ? null : picture, canvas)
  const { x: right, y: down } = asideOf(clip, medium, canvas, time)
  const responsive = {
    ...DEFAULT_PLACEMENT,
    ...stored,
    anchorX,
    anchorY,
    marginX: own?.marginX || marginFor(width, canvas.width, anchorX === 'left' ? -right : right),
    marginY: own?.marginY || marginFor(height, canvas.height, anchorY === 'top' ? -down : down),
    isFitted: !(own?.marginX || own?.marginY),
  }
  const ways = FRAME_PLACES.flatMap(({ name: property }): EditorAction[] => {
    const list = keyframes[property]
    if (!list?.length) return []
    const now = keyframeValueAt(keyframes, property, time - start)
    const moved = list.map((keyframe) => ({ ...keyframe, value: tenths(Number(keyframe.value) - now) }))
    return [{ type: 'SET_KEYFRAMES', payload: { clipId: id, property, keyframes: moved } }]
  })
  // The box that a small picture is limited to would hide it there.
  const unboxed = withoutBox(clip, medium, canvas)
  return [
    actionWith('UPDATE_CLIP_PROPS', { clipId: id, props: { responsive, posX: 0, posY: 0, ...unboxed } }),
    ...ways,
    { type: 'SET_RESPONSIVE_PIN', payload: { clipId: id, pin } },
  ]
}
