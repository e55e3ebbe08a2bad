import { generateId } from '@/common/basics'
import { clipEnd, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { sourceWaysOf } from './limits'
import { outsideRange } from './range'

const IN_STEP_S = 0.05

/** Whether a piece of a multicam cut is one of this camera. Two may play parts of one recording. */
export const isOfCamera = (piece: TimelineClip, camera: TimelineClip): boolean =>
  piece.mediaId === camera.mediaId &&
  Math.abs(sourceRangeOf(piece).in - sourceWaysOf(camera).toSource(piece.start - camera.start)) < IN_STEP_S

/** The first camera wherever it runs, and the next ones before it starts and after it stops. */
export function firstCutOf(cameras: readonly TimelineClip[]): TimelineClip[] {
  const cut: TimelineClip[] = []
  for (const camera of cameras) {
    const free = cut.reduce(
      (pieces, { start, duration }) =>
        pieces.flatMap((piece) => {
          const taken = { inTime: start, outTime: start + duration }
          return outsideRange(piece, taken, ['_l', '_r']) ?? [piece]
        }),
      [camera],
    )
    cut.push(...free.map((piece) => ({ ...piece, id: generateId('multicam') })))
  }
  return cut.sort((a, b) => clipEnd(a) - clipEnd(b))
}
