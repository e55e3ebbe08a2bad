import type { TimelineClip } from '@/common/project'
import { exactFrameRate, frameNumber } from '@/common/time'
import { byStart, inPointOf, rateOf } from './source'

/** A clip in whole pictures of the film; all documents count in them, and every length is the way between two. */
export interface PlacedClip {
  clip: TimelineClip
  from: number
  to: number
  /** The first picture of its source that it plays, also where it runs backwards and ends with it. */
  source: number
}

/** The clips of a track behind each other. One that another covers begins later, and what lasts no picture is none. */
export function placedClips(clips: readonly TimelineClip[], fps: number): PlacedClip[] {
  let end = 0
  return byStart(clips).flatMap((clip) => {
    const start = frameNumber(clip.start, fps)
    const from = Math.max(end, start)
    const to = frameNumber(clip.start + clip.duration, fps)
    if (to <= from) return []
    end = to
    const covered = ((from - start) / exactFrameRate(fps)) * Math.max(0, rateOf(clip))
    return [{ clip, from, to, source: frameNumber(inPointOf(clip) + covered, fps) }]
  })
}

/** The picture of its source that a clip shows so many pictures after its start. */
export function sourceAt({ clip, from, to, source }: PlacedClip, elapsed: number): number {
  const pace = rateOf(clip)
  return source + (pace < 0 ? (elapsed - (to - from)) * pace : elapsed * pace)
}
