import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import type { TimelineClip } from '@/common/project'

interface Size {
  width?: number | null
  height?: number | null
}

/** How much larger a clip must be drawn so that it is as wide as before; 1 when nothing is known. */
function scaleFactor({ props }: Pick<TimelineClip, 'props'>, old: Size, now: Size, canvas: Size): number {
  const choose = props?.fitMode === 'cover' ? Math.max : Math.min
  const shown = ({ width, height }: Size) =>
    choose(Number(canvas.width) / Number(width), Number(canvas.height) / Number(height)) * Number(width)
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
