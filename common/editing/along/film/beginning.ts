import { CUT_TOLERANCE_S, clipEnd, SAME_TIME_S, type TimelineClip } from '@/common/project'
import type { Film } from '../rule'
import { sourceOf } from './changes'
import type { Leader } from './leaders'
import { reachOf } from './pictures'
import { sharedWith } from './speakers'

/** What is left of some parts of the film between two times. */
export const within = (parts: readonly Leader[], from: number, to: number): Leader => ({
  from,
  to,
  left: parts
    .flatMap(({ left }) => left)
    .map((one) => ({ ...one, from: Math.max(from, one.from), to: Math.min(to, one.to) }))
    .filter((one) => one.to > one.from)
    .map((one) => {
      const start = one.place(one.from)
      return { ...one, now: { start, duration: one.place(one.to) - start } }
    }),
})

/** Whether something belongs to the beginning of the film, with all that is seen there. */
export const opensFilm = (clip: TimelineClip, { clips }: Film, reach = SAME_TIME_S) =>
  clip.start < CUT_TOLERANCE_S && clips.some((one) => clipEnd(one) < clipEnd(clip) - reach)

/**
 * How far something was moved that begins where the picture lies now that it began over, or the next one that is left of
 * those below it; null where none is. Just before a cut it begins for what comes then.
 */
export function beginningOf(clip: TimelineClip, { piecesAt }: Film): { by: number; isOwn: boolean } | null {
  const touched = piecesAt(clip)
  const [only, ...others] = touched
  if (only?.by !== undefined && others.length === 0) return { by: only.by, isOwn: true }
  const [reach, end] = [reachOf(clip), clipEnd(clip)]
  const first = touched.findIndex(({ from, to }, at) => {
    const [behind, ahead] = [clip.start - from, to - clip.start]
    const isNextGone = touched[at + 1]?.left.length === 0
    return ahead > CUT_TOLERANCE_S && (ahead > behind || ahead > reach || isNextGone)
  })
  const under = touched.filter(({ from }, at) => at === first || (at > first && from < end - reach))
  const next = under.flatMap(({ left }) => left).find(({ to }) => to > clip.start + CUT_TOLERANCE_S)
  if (!next) return null
  const isBegunOver = touched[first - 1]?.left.length !== 0
  const lead = isBegunOver ? Math.max(0, under[0]!.from - clip.start) : 0
  const start = next.place(Math.max(next.from, clip.start)) - lead
  // Pictures can change places under what lies over all of them.
  const own = within(under, clip.start, end).left.map(({ now }) => now)
  const hasStayed = sharedWith(clip, own) > sharedWith({ ...clip, start }, own) + CUT_TOLERANCE_S
  return { by: hasStayed ? 0 : start - clip.start, isOwn: under[0]!.left.length > 0 }
}

/** The picture that something lies over, or what is left of a take of which something was cut out. */
export function takeBelow(clip: TimelineClip, { clips, piecesAt }: Film, reach = SAME_TIME_S) {
  const touched = piecesAt(clip)
  const own = touched.find(({ from, to }) => from <= clip.start + reach && clipEnd(clip) - reach <= to)
  const isCut = touched.length > (own ? 2 : 1) && touched.some(({ left }) => left.length > 0)
  // A long film has thousands of pictures, and most of what lies over them only moves.
  if (!isCut) return own
  const pictures = clips.filter((one) => one.start < clipEnd(clip) && clipEnd(one) > clip.start)
  return new Set(pictures.map(sourceOf)).size === 1
    ? within(touched, Math.min(...pictures.map(({ start }) => start)), Math.max(...pictures.map(clipEnd)))
    : own
}
