import type { Size } from '@/common/geometry'
import { drawnPicture, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import { type ClipProps, FRAME_PLACES, type MediaItem, type TimelineClip } from '@/common/project'

const ROUNDING = 0.01
const isSame = (one: unknown, other: unknown) =>
  one === other || Math.abs(Number(one) - Number(other)) < ROUNDING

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
  const { props = {}, keyframes = {} } = clip
  const layout = SPLIT_LAYOUTS.find(({ id }) => id !== 'none' && id === props.splitLayout)
  if (!layout || [...FRAME_PLACES.map(({ name }) => name), 'scale'].some((name) => keyframes[name]?.length))
    return null
  const propsIn = ({ frame, medium: { width, height } = {}, props: shown = props }: Shown) => {
    const picture = drawnPicture({ props: shown }, width && height ? { width, height } : frame, frame)
    return splitLayoutProps(layout, frame, picture, props)
  }
  const isAsLaid = Object.entries(propsIn(before)).every(([name, value]) => isSame(props[name], value))
  return isAsLaid ? propsIn(after) : null
}
