import {
  clipEnd,
  isRemapped,
  isSameTime,
  type RemappedClip,
  SEAM_S,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { isSameSpeed, joinedSpeed, sourceRangeOf, speedCurveOf } from '@/common/speed'
import { timeRemapAt } from '@/common/timeline'
import { byTime } from './keyframes'
import { arePiecesOf } from './sameLook'
import { changeTimed, type ListChange, shiftTimes, type Timed } from './timed'

const goesOnAsFast = ({ speed: a }: TimelineClip, { speed: b }: TimelineClip) =>
  speedCurveOf(a) && speedCurveOf(b) ? true : (a?.rate || 1) === (b?.rate || 1)

/** Pieces of a clip with a time remap both name the whole stretch of source and of its speed. */
const goesOnRemapped = (left: RemappedClip, right: RemappedClip) =>
  sourceRangeOf(left).in === sourceRangeOf(right).in &&
  isSameSpeed(left.speed, right.speed) &&
  left.timeRemap.curveLength === right.timeRemap.curveLength &&
  Math.abs(timeRemapAt(left.timeRemap, left.duration) - timeRemapAt(right.timeRemap, 0)) <= SEAM_S

const goesOn = (left: TimelineClip, right: TimelineClip) =>
  isRemapped(left) && isRemapped(right)
    ? goesOnRemapped(left, right)
    : isRemapped(left) === isRemapped(right) &&
      Math.abs(sourceRangeOf(left).out - sourceRangeOf(right).in) <= SEAM_S &&
      goesOnAsFast(left, right)

/** Whether a cut changes nothing: the second clip goes on exactly where the first one ends, and looks and sounds alike. */
export const isThroughEdit = (left: TimelineClip, right: TimelineClip): boolean =>
  left.type === right.type &&
  (left.mediaId ?? left.url) === (right.mediaId ?? right.url) &&
  Math.abs(clipEnd(left) - right.start) <= SEAM_S &&
  goesOn(left, right) &&
  arePiecesOf(joinClips(left, right), left, right)

/** Joins two adjacent clips of one source; the first one lives on and ends as the second did. */
export function joinClips(left: TimelineClip, right: TimelineClip): TimelineClip {
  const offset = left.duration
  const known = (list: readonly Timed[], time: number) => list.some((entry) => isSameTime(entry.time, time))
  // A cut leaves the keyframes next to it on both sides. Each clip knows best what lies in its own part.
  const join: ListChange = (before, after = []) => {
    const later = shiftTimes(after, offset)
    const own = before.filter(({ time }) => time < offset || !known(later, time))
    return [...own, ...later.filter(({ time }) => !known(own, time))].sort(byTime)
  }
  const joined: TimelineClip = {
    ...changeTimed(left, join, right),
    ...sourceRange(sourceRangeOf(left).in, sourceRangeOf(right).out),
    duration: left.duration + right.duration,
    transitionOut: right.transitionOut,
    crossfadeOut: right.crossfadeOut,
  }
  if (!isRemapped(left))
    joined.speed = joinedSpeed(left.speed, right.speed, left.duration / (left.duration + right.duration))
  const { fadeOut = 0, fadeOutCut = 0 } = right.audio ?? {}
  if (joined.audio || fadeOut) joined.audio = { ...joined.audio, fadeOut, fadeOutCut }
  const out = right.animation?.out ?? null
  if (left.animation || out) joined.animation = { ...left.animation, out }
  return joined
}
