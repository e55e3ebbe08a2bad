import { type PointTrack, withoutStraights } from '@/common/motion'
import type { BezierMask } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { maskPointsAt } from '@/ui/render/geometry'
import { placeInFrame, placeOfTrack, sourceTimeAt } from './sourcePlace'

interface Tracked {
  target: ActiveClip
  track: PointTrack
}

interface MaskFollow extends Tracked {
  mask: BezierMask
  /** The clip when the place was chosen, at this second of the timeline; there the mask stays as it is. */
  since: Tracked
  time: number
  canvas: { width: number; height: number }
  fps: number
}

/** The path of a mask that goes with a place of its own clip's film. */
export function maskPathAlong({ since, mask, time, canvas, fps, ...now }: MaskFollow) {
  const seenAt = ({ target, track }: Tracked, moment: number) =>
    placeInFrame(target, moment, placeOfTrack(track, sourceTimeAt(target, moment)), canvas)
  const chosen = seenAt(since, time)
  const { start, duration } = now.target
  const outline = maskPointsAt(mask, time - start)
  const way = Array.from({ length: Math.max(1, Math.round(duration * fps)) }, (_, i) => {
    const { x, y } = seenAt(now, start + i / fps)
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
