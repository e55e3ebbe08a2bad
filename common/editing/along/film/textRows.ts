import { isCaption } from '@/common/captions'
import { clipEnd, inTimeOrder, type TimelineClip, type TimelineTrack } from '@/common/project'

/** Whether two texts would hide each other. */
export const isAtSamePlace = ({ props: one }: TimelineClip, { props: other }: TimelineClip) =>
  (one?.posX ?? 0) === (other?.posX ?? 0) && (one?.posY ?? 0) === (other?.posY ?? 0)

const ROW_GAP_S = 0.5
/** A title and the one below it are no row yet. */
const LEAST_IN_ROW = 3

/** Texts that follow each other at one place: written by hand, they say what is said or shown as captions do. */
export function textsInRows(tracks: readonly TimelineTrack[]): ReadonlySet<string> {
  const rows: TimelineClip[][] = []
  for (const { clips } of tracks) {
    let last: TimelineClip | undefined
    for (const clip of inTimeOrder(clips.filter((one) => one.type === 'text' && !isCaption(one)))) {
      const isNext = last && clip.start < clipEnd(last) + ROW_GAP_S && isAtSamePlace(last, clip)
      if (isNext) rows.at(-1)!.push(clip)
      else rows.push([clip])
      last = clip
    }
  }
  return new Set(rows.filter((row) => row.length >= LEAST_IN_ROW).flatMap((row) => row.map(({ id }) => id)))
}
