import { evaluateTimeRemap } from '@/common/keyframes'
import { isRemapped, type MediaItem, type TimelineClip, type TimeRemap } from '@/common/project'
import { clipTimeToSourceTime, playedSourceLength, type SpeedTimeMap } from '@/common/speed'
import { exactFrameRate } from '@/common/time'

/** How far a computed time may miss the start of its frame, in frames. */
const FRAME_TOLERANCE = 1e-3
const UNKNOWN_RATE_NUDGE = 0.004

export function mediaFrameRate(
  media: Pick<MediaItem, 'fps' | 'frameRate'> | null | undefined,
): number | null {
  const fps = Number(media?.fps || media?.frameRate)
  return fps > 0 && Number.isFinite(fps) ? exactFrameRate(fps) : null
}

export const frameIndexAt = (time: number, fps: number) => Math.floor(time * fps + FRAME_TOLERANCE)

/**
 * Where to aim a seek for the frame that a source shows at a time: its middle. At its very start media
 * elements show the frame before in a third of all cases.
 */
export const seekTarget = (time: number, fps: number | null) =>
  fps ? (frameIndexAt(time, fps) + 0.5) / fps : time + UNKNOWN_RATE_NUDGE

/** The start of the last frame that begins before a range ends. */
const lastFrameBefore = (end: number, fps: number) => (Math.ceil(end * fps - FRAME_TOLERANCE) - 1) / fps

export const timeRemapAt = (timeRemap: TimeRemap | undefined, time: number): number =>
  isRemapped({ timeRemap }) ? evaluateTimeRemap(time, timeRemap!.keyframes) : time

/** The source time that a clip shows so many seconds after its start, along its time remap and its speed. */
export const sourceTimeAt = (clip: TimelineClip, elapsed: number, length?: number, map?: SpeedTimeMap) =>
  clipTimeToSourceTime(clip, timeRemapAt(clip.timeRemap, elapsed), length, map)

type Source = { duration?: number; fps?: number | null } | null | undefined

const FALLBACK_RATE = 30
const FALLBACK_LENGTH = 10

/** Where a clip's source stops to play, in source seconds. */
export function sourceEnd(clip: TimelineClip, length: number): number {
  const end =
    clip.outPoint ?? clip.sourceOut ?? (length || clip.originalDuration || clip.duration || FALLBACK_LENGTH)
  return length > 0 ? Math.min(end, length) : end
}

/** The stretch of its source that a clip plays, at any speed; null when it plays none of it. */
export function clipWindow(clip: TimelineClip, length = 0): { start: number; end: number } | null {
  const start = clip.inPoint ?? clip.sourceIn ?? 0
  const played = isRemapped(clip) ? sourceEnd(clip, length) : start + playedSourceLength(clip)
  const end = length > 0 ? Math.min(played, length) : played
  return end > start ? { start, end } : null
}

/** How far a clip can be trimmed in a source of that length. What runs backwards has no more than its copy holds. */
export function sourceLimits(clip: TimelineClip, length: number): { from: number; to: number } {
  const { isReversed, reversedMediaPath, reversedSourceIn = 0, reversedSourceOut = length } = clip
  return isReversed && reversedMediaPath
    ? { from: reversedSourceIn, to: reversedSourceOut }
    : { from: 0, to: length }
}

/**
 * Where the medium has the picture that a clip shows at a second of its stretch. What runs backwards plays a copy, which
 * begins with the last picture; with the medium's rate it is the start of the same picture.
 */
export function mediumTime(clip: TimelineClip, time: number, fps?: number | null): number {
  if (!clip.isReversed || !clip.reversedMediaPath) return time
  const begin = clip.reversedSourceIn ?? clip.inPoint ?? clip.sourceIn ?? 0
  const end = clip.reversedSourceOut ?? clip.outPoint ?? clip.sourceOut ?? begin + playedSourceLength(clip)
  return begin + end - time - (fps ? 1 / fps : 0)
}

/** Times that follow from an edit are rounded to millionths; one a hair behind its cut would let that flash. */
export const SAME_INSTANT = 1e-6

/** How near to a clip's end its last frame is shown, not the one behind the cut. */
export const END_TOLERANCE = 0.001

/** The source position of the picture that a clip shows `elapsed` seconds after its start: the last one of its range stays. */
export function shownFrameTime(clip: TimelineClip, elapsed: number, source?: Source): number {
  if (clip.freezeSourceTime != null) return clip.freezeSourceTime
  const length = source?.duration || 0
  const start = clip.inPoint ?? clip.sourceIn ?? 0
  const wanted = sourceTimeAt(clip, Math.min(elapsed, clip.duration - END_TOLERANCE), length)
  const last = lastFrameBefore(sourceEnd(clip, length), source?.fps || FALLBACK_RATE)
  return Math.max(start, Math.min(wanted, last))
}

/** Where the medium has the picture that a clip shows so many seconds after its start. */
export function pictureAt(clip: TimelineClip, elapsed: number, medium: MediaItem | undefined): number {
  const fps = mediaFrameRate(medium)
  return mediumTime(clip, shownFrameTime(clip, elapsed, { duration: medium?.duration, fps }), fps)
}

const RATE_STEP = 1 / 60

/** How fast the source runs there against the timeline: 2 at double speed, 0 where a frame is held. */
export function clipSourceRate(clip: TimelineClip, elapsed: number, source?: Source): number {
  const wanted = sourceTimeAt(clip, elapsed, source?.duration)
  // Its last frame still runs: standing there, every cut would be heard.
  if (wanted >= sourceEnd(clip, source?.duration || 0)) return 0
  const { speed } = clip
  if (!isRemapped(clip) && (!speed?.mode || speed.mode === 'standard')) return speed?.rate || 1
  return (sourceTimeAt(clip, elapsed + RATE_STEP, source?.duration) - wanted) / RATE_STEP
}
