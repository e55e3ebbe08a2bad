import {
  clipEnd,
  gapWithout,
  inTimeOrder,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'

/** Where dragged clips come to lie on the packed track. */
export interface SequencePlace {
  /** The clip that follows them, null for none. */
  beforeClipId?: string | null
  /** Into the empty stretch there. */
  intoGap?: true
  start: number
}

/** Where a clip comes to lie that is held over an empty stretch of the packed track. */
export function placeInGap(
  clips: readonly TimelineClip[],
  clip: Pick<TimelineClip, 'id' | 'duration'>,
  held: number,
  caughtWithin = 0,
): number | null {
  // A clip that is longer than the gap is held with its beginning there.
  const gap = gapWithout(clips, clip, held + clip.duration / 2) ?? gapWithout(clips, clip, held)
  if (!gap) return null
  const last = Math.max(gap.start, gap.end - clip.duration)
  if (held < gap.start + caughtWithin) return gap.start
  return held > last - caughtWithin ? last : held
}

/** A clip from another track goes into the empty stretch that it is held over, else to the end. */
export const startOnMainTrack = (
  track: TimelineTrack,
  clip: Pick<TimelineClip, 'id' | 'duration'>,
  held: number,
  caughtWithin?: number,
) => placeInGap(track.clips, clip, held, caughtWithin) ?? trackEnd(track)

/**
 * The cut nearest to where clips of the packed track are held, or null while that is their own place. Always
 * asked of the track as it was at the press: its clips give way while the drag goes on.
 */
export function sequencePlace(
  clips: readonly TimelineClip[],
  moved: ReadonlySet<string>,
  from: number,
  held: number,
): SequencePlace | null {
  const ordered = inTimeOrder([...clips])
  // Gaps that were left on purpose keep their places in the order.
  const gaps = ordered.map((clip, i) => Math.max(0, clip.start - (i ? clipEnd(ordered[i - 1]!) : 0)))
  let nearest: SequencePlace | null = null
  let distance = Math.abs(held - from)
  let passed = 0
  let cut = gaps[0] ?? 0
  const consider = (beforeClipId: string | null) => {
    if (Math.abs(held - cut) >= distance - 1e-6) return
    nearest = { beforeClipId, start: cut }
    distance = Math.abs(held - cut)
  }
  for (const clip of ordered) {
    if (moved.has(clip.id)) continue
    consider(clip.id)
    cut += clip.duration + (gaps[++passed] ?? 0)
  }
  consider(null)
  return nearest
}
