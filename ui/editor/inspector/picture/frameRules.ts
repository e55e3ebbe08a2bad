import { actionWith } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { type SplitLayout, splitLayoutProps } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'

export const NO_CROP = { frameAspect: null, cropTop: 0, cropRight: 0, cropBottom: 0, cropLeft: 0 }

/** A clip's part of the frame. What would hide that, or hold the clip elsewhere, is gone. */
export const layoutProps = (layout: SplitLayout, frame: Size, picture: Size, rotation = 0): ClipProps => ({
  clipRect: undefined,
  responsive: undefined,
  responsivePin: undefined,
  ...NO_CROP,
  ...splitLayoutProps(layout, frame, picture, rotation),
})

/** Puts a clip in a place, where its own way would lead it out again. */
export const standingActions = ({ id: clipId, keyframes }: TimelineClip, props: ClipProps) => [
  actionWith('UPDATE_CLIP_PROPS', { clipId, props }),
  ...['scale', 'posX', 'posY']
    .filter((property) => keyframes?.[property]?.length)
    .map((property) => actionWith('SET_KEYFRAMES', { clipId, property, keyframes: [] })),
]
