import { clipTimeOf } from '@/common/layout'
import { type EffectInstance, isRemapped } from '@/common/project'
import { clipWays } from '@/common/speed'
import { type ActiveClip, frameIndexAt, mediaFrameRate, seekTarget, shownFrameTime } from '@/common/timeline'
import { earlierFramesOf } from '@/ui/render/effects'
import { elementTimeOf } from '../media/address'

/** Frames that a clip had at the project's rate, for effects that look back. */
export function earlierMoments(clip: ActiveClip, effects: readonly EffectInstance[], fps: number) {
  const reach = earlierFramesOf(effects)
  // A piece of a cut clip goes on where the one before it ended.
  const before = Math.max(0, ...effects.map(({ headStart = 0 }) => headStart))
  const now = frameIndexAt(clipTimeOf(clip), fps)
  // Where a clip starts between two frames of the film, its own first one comes a little later.
  const first = Math.max(0, (-frameIndexAt(-clip.start, fps) - clip.start * fps) / fps)
  const rate = mediaFrameRate(clip.mediaItem)
  const source = { duration: clip.mediaItem?.duration, fps: rate }

  return {
    /** How far back there is something to get. */
    count: Math.min(reach, now + frameIndexAt(before, fps)),
    isNeeded: reach > 0,
    /**
     * Where the medium has the picture. However often it is asked for, and from whichever moment of a frame, one frame is
     * always the same picture: those that hold it would tremble otherwise.
     */
    timeOf(framesAgo: number): number {
      const elapsed = first + (now - framesAgo) / fps
      const clipTime =
        elapsed < 0 && !isRemapped(clip)
          ? Math.max(0, clipWays(clip).toSource(elapsed))
          : shownFrameTime(clip, elapsed, source)
      return seekTarget(elementTimeOf({ ...clip, clipTime }), rate)
    },
  }
}
