import { isFreeDurationClip, type MediaItem, sourceRange, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, clipWays } from '@/common/speed'
import { sourceLimits } from '@/common/timeline'

/** Trim limit of clips that no source bounds. */
const ONE_DAY = 86_400

/** What a clip shows of its source, in source seconds. */
export interface SourceStretch {
  in: number
  out: number
  /** What the source has. */
  from: number
  to: number
  /** Source seconds that pass in one timeline second. */
  rate: number
  free: boolean
  /** The source time at a second of the clip and back, past its edges too. */
  toSource(time: number): number
  toClip(source: number): number
}

export function sourceStretch(clip: TimelineClip, media?: Pick<MediaItem, 'duration'>): SourceStretch {
  if (isFreeDurationClip(clip)) {
    const same = (time: number) => time
    const free = { free: true, rate: 1, toSource: same, toClip: same }
    return { in: 0, out: clip.duration, from: 0, to: ONE_DAY, ...free }
  }
  const start = clip.inPoint ?? clip.sourceIn ?? 0
  // From the clip's length rather than its stored out point, which older edits left behind.
  const out = clipTimeToSourceTime(clip, clip.duration, media?.duration)
  const { from, to } = sourceLimits(clip, media?.duration || clip.originalDuration || 0)
  const rate = clip.duration > 0 && out > start ? (out - start) / clip.duration : 1
  return {
    ...{ in: start, out, from: Math.min(start, from), to: Math.max(out, to), rate, free: false },
    ...clipWays({ ...clip, ...sourceRange(start, out) }),
  }
}

export function mediaOf(media: readonly MediaItem[], clip: TimelineClip): MediaItem | undefined {
  return clip.mediaId ? media.find((item) => item.id === clip.mediaId) : undefined
}
