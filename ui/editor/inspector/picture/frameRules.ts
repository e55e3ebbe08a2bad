import { actionWith } from '@/common/editing'
import { cropOf, type Size } from '@/common/geometry'
import { type SplitLayout, splitLayoutProps } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'

const NO_CROP = { frameAspect: null, cropTop: 0, cropRight: 0, cropBottom: 0, cropLeft: 0 }
const HOLDS = ['clipRect', 'responsive', 'responsivePin']

/** A clip's part of the frame. What would hide that, or hold the clip elsewhere, is gone. */
export const layoutProps = (
  { props = {} }: TimelineClip,
  layout: SplitLayout,
  frame: Size,
  picture: Size,
): ClipProps => ({
  ...Object.fromEntries(HOLDS.filter((name) => props[name] !== undefined).map((name) => [name, undefined])),
  ...(cropOf(props).some((side) => side > 0) && NO_CROP),
  ...splitLayoutProps(layout, frame, picture),
})

/** Puts a clip in a place, where its own way would lead it out again. */
export const standingActions = ({ id: clipId, keyframes }: TimelineClip, props: ClipProps) => [
  actionWith('UPDATE_CLIP_PROPS', { clipId, props }),
  ...['scale', 'posX', 'posY']
    .filter((property) => keyframes?.[property]?.length)
    .map((property) => actionWith('SET_KEYFRAMES', { clipId, property, keyframes: [] })),
]
