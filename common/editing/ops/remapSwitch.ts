import { isRemapped, type Keyframe, type RemappedClip, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, curveLengthOf, speedCurveOf, withSourceRange } from '@/common/speed'
import { timeRemapAt } from '@/common/timeline'
import { playing } from './cut'

const ROUNDING = 1e-6

/** Whether the clip is a part of the one that was remapped: its keyframes reach beyond it. */
const isPiece = ({ timeRemap, duration }: RemappedClip) =>
  timeRemap.keyframes[0]!.time < -ROUNDING || timeRemap.keyframes.at(-1)!.time > duration + ROUNDING

/** Without its remap, a piece goes on from the picture with which it begins; what was drawn still leads there. */
function switchedOff(clip: RemappedClip, drawn: Keyframe<number>[]): TimelineClip {
  if (!isPiece(clip)) return { ...clip, timeRemap: { ...clip.timeRemap, enabled: false, keyframes: drawn } }
  const { timeRemap, ...plain } = { ...clip, duration: curveLengthOf(clip) ?? clip.duration }
  const from = timeRemapAt(timeRemap, 0)
  const last = timeRemapAt(timeRemap, clip.duration)
  const to = speedCurveOf(clip.speed) && last > from ? last : from + clip.duration
  const source = { in: clipTimeToSourceTime(plain, from), out: clipTimeToSourceTime(plain, to) }
  const keyframes = drawn.map((entry) => ({ ...entry, value: entry.value - from }))
  return { ...clip, ...playing(plain, from, to, source), timeRemap: { enabled: false, keyframes } }
}

/** Switches a clip's time remap: without one, the in and out points say what is played; with one, what may be. */
export function withRemap(clip: TimelineClip, enabled: boolean, keyframes: Keyframe<number>[]): TimelineClip {
  if (!enabled && isRemapped(clip)) return switchedOff(clip, keyframes)
  return { ...withSourceRange(clip), timeRemap: { ...clip.timeRemap, enabled, keyframes } }
}
