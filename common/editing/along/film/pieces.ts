import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  isSameTime,
  leadsFilm,
  type TimelineClip,
} from '@/common/project'
import { isOnlyMoved } from '../../ops/moments'
import type { Leader } from './leaders'
import { endsOf, picturesIn } from './pictures'

/** What an edit has made of a stretch of the film; what was said there can be gone where others are seen now. */
export type Piece = Leader & { said?: Leader }

export const saidIn = (piece: Piece): Leader => piece.said ?? piece

export const haveStayed = (pieces: readonly Piece[]) =>
  pieces.every((piece) => piece.by === 0 && saidIn(piece).by === 0)

const movedBy = (from: number, to: number, by: number): Leader => ({
  from,
  to,
  by,
  left: [{ now: { start: from + by, duration: to - from }, from, to, place: (time) => time + by }],
})

/** Clips that follow each other and were only moved, as one piece: most of a long film goes as a whole. */
export function evenRuns(clips: TimelineClip[], after: readonly TimelineClip[]) {
  const now = new Map<string, TimelineClip>()
  for (const clip of after) now.set(clip.id, clip)
  const runs: { from: number; to: number; by: number }[] = []
  const changed = new Set<TimelineClip>()
  for (const clip of inTimeOrder(clips)) {
    const [is, last] = [now.get(clip.id), runs.at(-1)]
    if (!is || !isOnlyMoved(clip, is)) changed.add(clip)
    else {
      const by = is.start - clip.start
      if (last && isSameTime(last.by, by) && isSameTime(last.to, clip.start)) last.to = clipEnd(clip)
      else runs.push({ from: clip.start, to: clipEnd(clip), by })
    }
  }
  return { runs: runs.map(({ from, to, by }) => movedBy(from, to, by)), changed }
}

/** What an edit has made of the film of before, in few pieces. */
export function filmPieces(before: EditorState, after: EditorState): Piece[] {
  const [film, filmNow] = [before, after].map(({ tracks }) => tracks.find(leadsFilm)?.clips ?? [])
  const { runs, changed } = evenRuns(film!, filmNow!)
  const others = changed.size > 0 ? picturesIn(before, after, (clip) => changed.has(clip)) : []
  return [...runs, ...others].toSorted((one, other) => one.from - other.from)
}

/** Where a film has closed up beside a J- or L-cut, its sounds still leave a pause. */
const PAUSE_S = 1

/** With the black between them, and behind the film: it goes with the pictures beside it until these close up. */
export function withBlack(pieces: readonly Piece[]): Piece[] {
  const { end, behind } = endsOf(pieces)
  return [...pieces, undefined].flatMap((next, at) => {
    const previous = pieces[at - 1]
    const from = previous?.to ?? 0
    if (!next) return [movedBy(end, Number.POSITIVE_INFINITY, behind)]
    if (next.from < from + CUT_TOLERANCE_S) return [next]
    const [ahead, later] = [previous?.left.at(-1), next.left[0]]
    const [one = 0, other = one] = [
      ...(previous && ahead ? [ahead.place(ahead.to) - from] : previous ? [] : [0]),
      ...(later ? [later.place(later.from) - next.from] : []),
    ]
    const left = next.from + other - from - one
    const isClosed = left < PAUSE_S && other < one - CUT_TOLERANCE_S && isSameTime(other, behind)
    // With the next one it could come to lie before the film.
    const isWithPrevious = Math.abs(one) < Math.abs(other) || from + other < -CUT_TOLERANCE_S
    const black = movedBy(from, next.from, isWithPrevious ? one : other)
    return [isClosed ? { from, to: next.from, left: [] } : black, next]
  })
}
