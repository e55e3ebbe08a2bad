import { clipEnd, gapAt, gapWithout, inTimeOrder, SAME_TIME_S, type TimelineClip } from '@/common/project'

/**
 * The clips of the main track follow one another. A gap there was left on purpose, by deleting a clip and keeping
 * its place, so nothing closes it by the way: it would pull everything behind it away from its titles.
 */

/** How much room lies before each clip, and in total before a further one. */
const gapsOf = (ordered: readonly TimelineClip[]): number[] =>
  ordered.map((clip, index) => {
    const gap = clip.start - (index ? clipEnd(ordered[index - 1]!) : 0)
    return gap > SAME_TIME_S ? gap : 0
  })

/** Lays clips one after another, each behind its gap; clips that already lie right keep their record. */
function layOut(clips: readonly TimelineClip[], gaps: readonly number[]): TimelineClip[] {
  let end = 0
  return clips.map((clip, index) => {
    const start = end + (gaps[index] ?? 0)
    const isThere = Math.abs(clip.start - start) < 1e-9
    end = (isThere ? clip.start : start) + clip.duration
    return isThere ? clip : { ...clip, start }
  })
}

/** The same clips in another order. */
export const inNewOrder = (clips: TimelineClip[], order: readonly TimelineClip[]) =>
  layOut(order, gapsOf(inTimeOrder(clips)))

/** The clips behind it close up. */
export function withoutClip(clips: TimelineClip[], clip: TimelineClip): TimelineClip[] {
  const ordered = inTimeOrder(clips)
  const at = ordered.indexOf(clip)
  return layOut(ordered.toSpliced(at, 1), gapsOf(ordered).toSpliced(at, 1))
}

/** Puts a clip into an empty stretch; what lies behind makes room only for what doesn't fit. */
function withClipInGap(clips: TimelineClip[], clip: TimelineClip, gap: { start: number; end: number }) {
  const ordered = inTimeOrder(clips)
  const found = ordered.findIndex(({ start }) => start >= gap.end)
  const at = found < 0 ? ordered.length : found
  const before = clip.start - gap.start
  const left = Math.max(0, gap.end - clipEnd(clip))
  return layOut(ordered.toSpliced(at, 0, clip), gapsOf(ordered).toSpliced(at, 1, before, left))
}

/** The same clips after one of them was put into an empty stretch; none when there is no room but its own. */
export function movedIntoGap(clips: TimelineClip[], clip: TimelineClip, start: number) {
  const gap = gapWithout(clips, clip, start)
  if (!gap) return undefined
  const others = clips.filter((other) => other !== clip)
  if (gap.isOwn) return withClipInGap(others, { ...clip, start }, gap)
  const rest = withoutClip(clips, clip)
  const next = others.find((other) => other.start === gap.end)!
  const closedBy = next.start - rest.find(({ id }) => id === next.id)!.start
  const moved = { start: gap.start - closedBy, end: gap.end - closedBy }
  return withClipInGap(rest, { ...clip, start: start - closedBy }, moved)
}

/** Puts a clip between those that lie around its start; the later ones make room. */
export function withClipAmong(clips: TimelineClip[], clip: TimelineClip): TimelineClip[] {
  const gap = gapAt({ clips }, clip.start)
  if (gap) return withClipInGap(clips, clip, gap)
  const ordered = inTimeOrder(clips)
  const found = ordered.findIndex((other) => other.start + other.duration / 2 > clip.start)
  const at = found < 0 ? ordered.length : found
  return layOut(ordered.toSpliced(at, 0, clip), gapsOf(ordered).toSpliced(at, 0, 0))
}
