import type { Size } from '@/common/geometry'
import type { ClipProps, MediaItem, TimelineClip } from '@/common/project'
import { isFree } from './inFrame'
import { drawnPicture } from './picture'
import { SPLIT_LAYOUTS, splitLayoutProps } from './splitLayout'

const ROUNDING = 0.01
const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other) || Math.abs(Number(one) - Number(other)) < ROUNDING

interface Shown {
  frame: Size
  medium?: Partial<MediaItem>
  /** Where they are others than the clip's. */
  props?: ClipProps
}

/**
 * How a clip fills its part of the frame where that gets another size, or the clip another medium or shape; null
 * where it has none, or was moved or scaled since.
 */
export function splitAnew(clip: TimelineClip, before: Shown, after: Shown): ClipProps | null {
  const { props = {} } = clip
  const layout = SPLIT_LAYOUTS.find(({ id }) => id !== 'none' && id === props.splitLayout)
  if (!layout || !isFree(clip)) return null
  const propsIn = ({ frame, medium, props: shown = props }: Shown) =>
    splitLayoutProps(layout, frame, drawnPicture({ props: shown }, medium, frame), shown.rotation)
  const laid = propsIn(before)
  const isAsLaid = Object.entries(laid).every(([name, value]) => isSame(props[name], value))
  return isAsLaid ? { ...(laid.clipRect ? { clipRect: undefined } : {}), ...propsIn(after) } : null
}
