import { clamp, hundredths } from '@/common/basics'
import type { Size } from '@/common/geometry'
import type { ThingTrack } from '@/common/motion'
import type { BezierMask, MaskVertex, Point } from '@/common/project'
import { type ActiveClip, frameIndexAt } from '@/common/timeline'
import { newMask } from '../masks/editing'
import { placeInFrame, sourceTimeAt } from '../tracking/sourcePlace'

/** An outline in a film's picture as the path of a mask, which lies in the clip's own frame. */
const pathIn = (clip: ActiveClip, moment: number, outline: readonly Point[], canvas: Size): MaskVertex[] =>
  outline.map((place) => {
    const { x, y } = placeInFrame(clip, moment, place, canvas)
    return { x: hundredths(50 + (100 * x) / canvas.width), y: hundredths(50 + (100 * y) / canvas.height) }
  })

/** Timeline seconds of a clip's pictures. */
export const momentsOf = ({ start, duration }: ActiveClip, fps: number): number[] =>
  Array.from({ length: Math.max(1, Math.round(duration * fps)) }, (_, i) => start + i / fps)

export function maskOf(
  clip: ActiveClip,
  { time, track, canvas, fps }: { time: number; track: ThingTrack; canvas: Size; fps: number },
): BezierMask {
  const { places } = track
  const pathAt = (moment: number) => {
    const index = frameIndexAt(sourceTimeAt(clip, moment) - track.start, track.fps)
    const { outline } = places[clamp(index, 0, places.length - 1)]!
    return pathIn(clip, moment, outline, canvas)
  }
  return {
    ...newMask(clip, pathAt(time)),
    id: `roto-${Date.now()}`,
    name: 'Ausgeschnitten',
    feather: 2,
    rotoBezier: true,
    keyframes: {
      vertices: momentsOf(clip, fps).map((moment) => ({
        time: moment - clip.start,
        vertices: pathAt(moment),
      })),
    },
  }
}
