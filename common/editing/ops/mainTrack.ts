import { clipEnd, inTimeOrder, type TimelineClip } from '@/common/project'
import { ADJACENT } from './ripple'

/**
 * The clips of the main track follow one another. A gap there was left on purpose, by deleting a clip and keeping
 * its place, so nothing closes it by the way: it would pull everything behind it away from its titles.
 */

/** How much room lies before each clip, and in total before a further one. */
const gapsOf = (ordered: readonly TimelineClip[]): number[] =>
  ordered.map((clip, index) => {
    const gap = clip.start - (index ? clipEnd(ordered[index - 1]!) : 0)
    return gap > ADJACENT ? gap : 0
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

/** Puts a clip between those that lie around its start; the later ones make room. */
export function withClipAmong(clips: TimelineClip[], clip: TimelineClip): TimelineClip[] {
  const ordered = inTimeOrder(clips)
  const found = ordered.findIndex((other) => other.start + other.duration / 2 > clip.start)
  const at = found < 0 ? ordered.length : found
  return layOut(ordered.toSpliced(at, 0, clip), gapsOf(ordered).toSpliced(at, 0, 0))
}
