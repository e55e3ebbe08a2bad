import { followingKeyframes, type PointTrack } from '@/common/motion'
import type { Keyframe, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { placementOf } from '../../layers/style'
import { placeOfTrack, placeOnCanvas, sourceTimeAt } from './sourcePlace'

interface Follow {
  target: ActiveClip
  source: ActiveClip
  track: PointTrack
  /** Timeline seconds at which the point was chosen; there the target stays where it is. */
  time: number
  canvas: { width: number; height: number }
  fps: number
}

/** The time that two clips are both there. */
export const commonSpan = (a: ActiveClip, b: ActiveClip) => ({
  start: Math.max(a.start, b.start),
  end: Math.min(a.start + a.duration, b.start + b.duration),
})

/** Keyframes that lead a clip with a point of a film below it. */
export function followPlan({ target, source, track, time, canvas, fps }: Follow): {
  posX: Keyframe[]
  posY: Keyframe[]
} {
  const seenAt = (moment: number): Point =>
    placeOnCanvas(source, moment, placeOfTrack(track, sourceTimeAt(source, moment)), canvas)
  const chosen = seenAt(time)
  const base = placementOf({ ...target, timelineClipTime: time - target.start })
  const { start, end } = commonSpan(target, source)
  const [first, last] = [Math.ceil(start * fps - 0.001), Math.ceil(end * fps - 0.001) - 1]
  const way = Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => {
    const moment = (first + i) / fps
    const { x, y } = seenAt(moment)
    return { time: moment - target.start, x: base.posX + x - chosen.x, y: base.posY + y - chosen.y }
  })
  const stamp = Date.now().toString(36)
  const along = (axis: 'x' | 'y') =>
    followingKeyframes(
      way.map((step) => ({ time: step.time, value: step[axis] })),
      `${stamp}-p${axis}`,
    )
  return { posX: along('x'), posY: along('y') }
}
