import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { fitInto } from '@/common/geometry'
import { fitOf } from '@/common/layout'
import type { TimelineClip } from '@/common/project'

interface Size {
  width?: number | null
  height?: number | null
}

/** How much larger a clip must be drawn so that it is as wide as before; 1 when nothing is known. */
function scaleFactor({ props }: Pick<TimelineClip, 'props'>, old: Size, now: Size, canvas: Size): number {
  const sized = ({ width, height }: Size) => ({ width: Number(width), height: Number(height) })
  const shown = (size: Size) => fitInto(sized(size), sized(canvas), fitOf({ props })).width
  const factor = shown(old) / shown(now)
  return Number.isFinite(factor) && factor > 0 ? factor : 1
}

/** Keeps the size of a clip whose new file has another shape, also where it grows or shrinks on the way. */
export function rescaling(clip: TimelineClip, old: Size, now: Size, canvas: Size): EditorAction[] {
  const factor = scaleFactor(clip, old, now, canvas)
  const before = clip.props?.scale ?? 100
  const scale = hundredths(before * factor)
  if (Math.abs(scale - before) <= 0.01) return []
  const steps = clip.keyframes?.scale ?? []
  return [
    actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props: { scale } }),
    ...steps.map(({ value }, keyframeIndex) =>
      actionWith('SET_KEYFRAME_VALUE', {
        clipId: clip.id,
        property: 'scale',
        keyframeIndex,
        value: hundredths(Number(value) * factor),
      }),
    ),
  ]
}
