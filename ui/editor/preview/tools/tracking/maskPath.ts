import { type PointTrack, withoutStraights } from '@/common/motion'
import type { BezierMask } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { interpolateVertexKeyframes } from '@/ui/render/geometry'
import { placeInFrame, placeOfTrack, sourceTimeAt } from './sourcePlace'

interface MaskFollow {
  clip: ActiveClip
  mask: BezierMask
  track: PointTrack
  /** Timeline seconds at which the place was chosen; there the mask stays as it is. */
  time: number
  canvas: { width: number; height: number }
  fps: number
}

/** The path of a mask that goes with a place of its own clip's film. */
export function maskPathAlong({ clip, mask, track, time, canvas, fps }: MaskFollow) {
  const seenAt = (moment: number) =>
    placeInFrame(clip, moment, placeOfTrack(track, sourceTimeAt(clip, moment)), canvas)
  const chosen = seenAt(time)
  const outline = interpolateVertexKeyframes(mask.vertices, mask.keyframes?.vertices ?? [], time - clip.start)
  const way = Array.from({ length: Math.max(1, Math.round(clip.duration * fps)) }, (_, i) => {
    const { x, y } = seenAt(clip.start + i / fps)
    return { time: i / fps, x: x - chosen.x, y: y - chosen.y }
  })
  const turns = (['x', 'y'] as const).flatMap((axis) =>
    withoutStraights(way.map((step) => ({ time: step.time, value: step[axis] }))),
  )
  const kept = new Set(turns.map((turn) => turn.time))
  return way
    .filter((step) => kept.has(step.time))
    .map((step) => ({
      time: step.time,
      vertices: outline.map((vertex) => ({
        ...vertex,
        x: vertex.x + (100 * step.x) / canvas.width,
        y: vertex.y + (100 * step.y) / canvas.height,
      })),
    }))
}
