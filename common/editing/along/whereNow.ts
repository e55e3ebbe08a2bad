import { countPassing } from '@/common/basics'
import { CUT_TOLERANCE_S, type EditorState } from '@/common/project'
import type { Leader } from './film/leaders'
import { filmPieces } from './film/pieces'

export interface Whereabouts {
  time: number
  /** Whether what was there at that moment still is; else the time is that of the cut in its place. */
  isThere: boolean
}

/**
 * Where a picture lies now that was seen at a time of the film, after whatever was edited since. What lay between two of
 * them stays before the later one.
 */
export const whereNow = (before: EditorState, after: EditorState) => whereIn(filmPieces(before, after))

export function whereIn(leaders: readonly Leader[]): (time: number) => Whereabouts {
  const row = leaders.flatMap(({ left }) => left).toSorted((a, b) => a.from - b.from)
  return (time) => {
    const first = countPassing(row, ({ from }) => from <= time + CUT_TOLERANCE_S)
    const [before, next] = [row[first - 1], row[first]]
    if (before && time < before.to - CUT_TOLERANCE_S)
      return { time: before.place(Math.max(time, before.from)), isThere: true }
    const isGone = leaders.some(
      ({ from, to }) => from <= time + CUT_TOLERANCE_S && time < to - CUT_TOLERANCE_S,
    )
    const end = before ? before.place(before.to) : 0
    const beside = next
      ? Math.min(next.place(next.from), Math.max(end, next.place(next.from) - next.from + time))
      : end + (isGone ? 0 : time - (before?.to ?? 0))
    return { time: beside, isThere: false }
  }
}
