import { clipEnd, type LinkedPair, type TimelineClip, type TimelineTrack } from '@/common/project'

const EPSILON = 1e-6

interface Span {
  start: number
  end: number
}

const span = (clip: TimelineClip): Span => ({ start: clip.start, end: clipEnd(clip) })

/**
 * The offset nearest to `wanted` at which none of the moved clips covers another clip of its track. Packed
 * tracks are left out by the caller: they make room by themselves.
 */
export function freeOffset(
  tracks: readonly TimelineTrack[],
  moved: ReadonlySet<string>,
  wanted: number,
): number {
  const lanes = tracks
    .map(({ clips }) => ({
      movers: clips.filter((clip) => moved.has(clip.id)).map(span),
      obstacles: clips.filter((clip) => !moved.has(clip.id)).map(span),
    }))
    .filter((lane) => lane.movers.length)
  const least = 0 - Math.min(...lanes.flatMap((lane) => lane.movers.map((mover) => mover.start)))
  const isFree = (offset: number) =>
    lanes.every(({ movers, obstacles }) =>
      movers.every((mover) =>
        obstacles.every(
          (other) =>
            mover.start + offset >= other.end - EPSILON || mover.end + offset <= other.start + EPSILON,
        ),
      ),
    )

  const nearest = Math.max(least, wanted)
  if (isFree(nearest)) return nearest
  const edges = lanes.flatMap(({ movers, obstacles }) =>
    movers.flatMap((mover) =>
      obstacles.flatMap((other) => [other.end - mover.start, other.start - mover.end]),
    ),
  )
  return (
    edges
      .filter((offset) => offset >= least - EPSILON)
      .sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted))
      .find(isFree) ?? 0
  )
}

/** Without the sounds whose picture moves too: they follow it by themselves. */
export function withoutFollowers(
  clips: readonly TimelineClip[],
  pairs: readonly LinkedPair[],
): TimelineClip[] {
  const ids = new Set(clips.map((clip) => clip.id))
  const followers = new Set(pairs.filter((pair) => ids.has(pair.videoClipId)).map((pair) => pair.audioClipId))
  return clips.filter((clip) => !followers.has(clip.id))
}
