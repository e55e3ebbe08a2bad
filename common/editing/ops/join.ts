import { evaluateTimeRemap } from '@/common/keyframes'
import { clipEnd, type KeyframeMap, sourceRange, sourceRangeOf, type TimelineClip } from '@/common/project'
import { joinedSpeed, speedCurveOf } from '@/common/speed'
import { shiftTimes } from './cut'

const SEAM = 0.02

const goesOnAsFast = ({ speed: a }: TimelineClip, { speed: b }: TimelineClip) =>
  speedCurveOf(a) && speedCurveOf(b) ? true : (a?.rate || 1) === (b?.rate || 1)

/** Pieces of a clip with a time remap both name the whole stretch of source. */
const goesOn = (left: TimelineClip, right: TimelineClip) =>
  left.timeRemap?.enabled && right.timeRemap?.enabled
    ? Math.abs(
        evaluateTimeRemap(left.duration, left.timeRemap.keyframes) -
          evaluateTimeRemap(0, right.timeRemap.keyframes),
      ) <= SEAM
    : Math.abs(sourceRangeOf(left).out - sourceRangeOf(right).in) <= SEAM

/** Whether a cut changes nothing: the second clip goes on exactly where the first one ends. */
export function isThroughEdit(left: TimelineClip, right: TimelineClip): boolean {
  return (
    left.type === right.type &&
    (left.mediaId ?? left.url) != null &&
    (left.mediaId ?? left.url) === (right.mediaId ?? right.url) &&
    Math.abs(clipEnd(left) - right.start) <= SEAM &&
    goesOn(left, right) &&
    goesOnAsFast(left, right)
  )
}

/** Keyframes of both; those that a cut had left on both sides meet again as one. */
function joinLists<T extends { time: number }>(left: T[] = [], right: T[] = [], offset: number): T[] {
  const later = shiftTimes(right, offset)
  const known = (time: number) => left.some((entry) => Math.abs(entry.time - time) < 0.001)
  return [...left, ...later.filter((entry) => !known(entry.time))].sort((a, b) => a.time - b.time)
}

function joinKeyframes(left: KeyframeMap = {}, right: KeyframeMap = {}, offset: number): KeyframeMap {
  const properties = new Set([...Object.keys(left), ...Object.keys(right)])
  return Object.fromEntries([...properties].map((key) => [key, joinLists(left[key], right[key], offset)]))
}

/** Joins two adjacent clips of one source; the first one lives on and ends as the second did. */
export function joinClips(left: TimelineClip, right: TimelineClip): TimelineClip {
  const joined: TimelineClip = {
    ...left,
    ...sourceRange(sourceRangeOf(left).in, sourceRangeOf(right).out),
    duration: left.duration + right.duration,
    keyframes: joinKeyframes(left.keyframes, right.keyframes, left.duration),
    speed: joinedSpeed(left.speed, right.speed, left.duration / (left.duration + right.duration)),
    transitionOut: right.transitionOut,
    crossfadeOut: right.crossfadeOut,
  }
  const later = <T extends { time: number }>(before?: T[], after?: T[]) =>
    joinLists(before, after, left.duration)
  const steady = left.props?.stabilizationKeyframes
  if (steady)
    joined.props = {
      ...left.props,
      stabilizationKeyframes: joinKeyframes(steady, right.props?.stabilizationKeyframes, left.duration),
    }
  if (left.sourceTextKeyframes)
    joined.sourceTextKeyframes = later(left.sourceTextKeyframes, right.sourceTextKeyframes)
  if (left.timeRemap)
    joined.timeRemap = {
      ...left.timeRemap,
      keyframes: later(left.timeRemap.keyframes, right.timeRemap?.keyframes),
    }
  if (left.effectInstances)
    joined.effectInstances = left.effectInstances.map((effect) => {
      const twin = right.effectInstances?.find((other) => other.instanceId === effect.instanceId)
      const keyframes = joinKeyframes(
        effect.keyframes as KeyframeMap,
        twin?.keyframes as KeyframeMap,
        left.duration,
      )
      return { ...effect, keyframes }
    })
  if (left.bezierMasks)
    joined.bezierMasks = left.bezierMasks.map((mask) => {
      const twin = right.bezierMasks?.find(({ id }) => id === mask.id)
      if (!mask.keyframes?.vertices) return mask
      const vertices = later(mask.keyframes.vertices, twin?.keyframes?.vertices)
      return { ...mask, keyframes: { ...mask.keyframes, vertices } }
    })
  if (left.puppetPins)
    joined.puppetPins = left.puppetPins.map((pin) => {
      const twin = right.puppetPins?.find(({ id }) => id === pin.id)
      return pin.keyframes ? { ...pin, keyframes: later(pin.keyframes, twin?.keyframes) } : pin
    })
  if (left.markers || right.markers) joined.markers = later(left.markers, right.markers)
  if (left.audio) joined.audio = { ...left.audio, fadeOut: right.audio?.fadeOut ?? 0 }
  if (left.animation) joined.animation = { ...left.animation, out: right.animation?.out ?? null }
  return joined
}
