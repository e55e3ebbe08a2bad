import type { EditorAction } from '@/common/editing'
import type { ResponsivePlacement } from '@/common/frame'
import type { TimelineClip } from '@/common/project'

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

/** Holds a clip at one of the places. */
export function planPin(
  { id, props }: Pick<TimelineClip, 'id' | 'props'>,
  { anchorX, anchorY, pin }: ResponsivePin,
): EditorAction[] {
  const stored = props?.responsive as ResponsivePlacement | undefined
  const responsive = { ...DEFAULT_PLACEMENT, ...stored, anchorX, anchorY }
  return [
    { type: 'UPDATE_CLIP_PROPS', payload: { clipId: id, props: { responsive } } },
    { type: 'SET_RESPONSIVE_PIN', payload: { clipId: id, pin } },
  ]
}
