import type { TimelineClip } from '@/common/project'
import { exactFrameRate, frameNumber } from '@/common/time'
import { DEFAULT_TRANSITION_DURATION, transitionOver } from '@/common/timeline'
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

/** How a clip comes into the film, and over how many pictures before and behind its first one. */
export type Coming = NonNullable<ReturnType<typeof comingOf>>

/** None for a plain cut; `previous` is the clip that it follows without a hole. */
export function comingOf({ clip, from, to }: PlacedClip, previous: PlacedClip | null, fps: number) {
  const alone = clip.transitionIn && {
    transition: clip.transitionIn,
    before: 0,
    after: clip.transitionIn.duration || DEFAULT_TRANSITION_DURATION,
  }
  const seconds = previous ? transitionOver(previous.clip, clip) : alone
  if (!seconds) return null
  const before = from - frameNumber(clip.start - seconds.before, fps)
  const after = Math.min(to, frameNumber(clip.start + seconds.after, fps)) - from
  return before + after > 0 ? { transition: seconds.transition, before, after } : null
}

/** How a clip goes out where nothing follows it, and over how many of its last pictures. */
export function leavingOf({ clip, from, to }: PlacedClip, isFollowed: boolean, fps: number) {
  const { transitionOut: transition } = clip
  if (!transition || isFollowed) return null
  const begin = clip.start + clip.duration - (transition.duration || DEFAULT_TRANSITION_DURATION)
  return { transition, length: to - Math.max(from, frameNumber(Math.max(0, begin), fps)) }
}

/** Clips with what they come after without a hole. */
export const withPrevious = (clips: readonly PlacedClip[]) =>
  clips.map((placed, i) => {
    const previous = clips[i - 1]
    const isFollowed = clips[i + 1]?.from === placed.to
    return { placed, previous: previous?.to === placed.from ? previous : null, isFollowed }
  })
