import { hundredths } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { type AspectRatio, cropOf, type Size } from '@/common/geometry'
import { type SplitLayout, splitLayoutProps } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'

/** A centred crop to the proportions; nothing gives the whole picture back. */
export function frameAspectProps(ratio: AspectRatio | null, { width, height }: Size): ClipProps {
  const wanted = ratio ? ratio.w / ratio.h : width / height
  const across = hundredths(Math.max(0, 1 - (height * wanted) / width) * 50)
  const down = hundredths(Math.max(0, 1 - width / wanted / height) * 50)
  return {
    frameAspect: ratio?.id ?? null,
    cropLeft: across,
    cropRight: across,
    cropTop: down,
    cropBottom: down,
  }
}

/** Whether a clip still has the crop of a picture format, and not one that was changed by hand. */
export const hasFrameAspect = (props: ClipProps, ratio: AspectRatio, source: Size) =>
  props.frameAspect === ratio.id &&
  cropOf(props).every((side, i) => side === cropOf(frameAspectProps(ratio, source))[i])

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
