import type { Size } from '@/common/geometry'
import { drawnPicture, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import { type ClipProps, FRAME_PLACES, type MediaItem, type TimelineClip } from '@/common/project'

const ROUNDING = 0.01
const isSame = (one: unknown, other: unknown) =>
  one === other || Math.abs(Number(one) - Number(other)) < ROUNDING

/** How a clip fills its part of a frame of another size; null where it has none, or was moved or scaled since. */
export function splitInFormat(
  clip: TimelineClip,
  medium: Partial<MediaItem> = {},
  from: Size,
  to: Size,
): ClipProps | null {
  const { props = {}, keyframes = {} } = clip
  const layout = SPLIT_LAYOUTS.find(({ id }) => id !== 'none' && id === props.splitLayout)
  if (!layout || [...FRAME_PLACES.map(({ name }) => name), 'scale'].some((name) => keyframes[name]?.length))
    return null
  const { width, height } = medium
  const propsIn = (frame: Size) => {
    const picture = drawnPicture(clip, width && height ? { width, height } : frame, frame)
    return splitLayoutProps(layout, frame, picture, props)
  }
  const isAsLaid = Object.entries(propsIn(from)).every(([name, value]) => isSame(props[name], value))
  return isAsLaid ? propsIn(to) : null
}
