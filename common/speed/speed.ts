import type { SpeedCurve, SpeedSettings, TimelineClip } from '@/common/project'
import {
  curveStretch,
  type SpeedTimeMap,
  sortedPoints,
  sourceFractionAt,
  speedCurveOf,
  speedCurveValueAt,
  speedEffectCurve,
  speedTimeMapOf,
} from './curve'

export const DEFAULT_SPEED: SpeedSettings = {
  mode: 'standard',
  rate: 1,
  audio: { keepPitch: false, muteWhenUnsupported: false },
}

export const MIN_SPEED_RATE = 0.1
/** Bounds the scale of the speed-ramp editor only. */
export const MAX_SPEED_RATE = 10

const rateOf = (speed: SpeedSettings | undefined) => speed?.rate || 1
const isConstant = (speed: SpeedSettings | undefined) => !speed?.mode || speed.mode === 'standard'

/** How long a stretch of source lasts on the timeline. */
export function speedAdjustedDuration(length: number, speed?: SpeedSettings): number {
  if (isConstant(speed)) return length / rateOf(speed)
  const curve = speedCurveOf(speed)
  return curve ? length * curveStretch(curve) : length
}

/** How many seconds of its source a clip plays. */
export function playedSourceLength(clip: TimedClip & { duration: number }): number {
  const start = clip.inPoint ?? clip.sourceIn
  const end = clip.outPoint ?? clip.sourceOut
  if (start != null && end != null) return end - start
  return clip.originalDuration ?? clip.duration / speedAdjustedDuration(1, clip.speed)
}

type TimedClip = Pick<
  TimelineClip,
  'inPoint' | 'outPoint' | 'sourceIn' | 'sourceOut' | 'originalDuration' | 'speed'
> & { duration?: number }

/** The source time shown at `time` seconds into the clip; constant speeds run on past the clip's ends. */
export function clipTimeToSourceTime(
  clip: TimedClip,
  time: number,
  mediaDuration?: number,
  map?: SpeedTimeMap,
): number {
  const start = clip.inPoint ?? clip.sourceIn ?? 0
  if (isConstant(clip.speed)) return start + time * rateOf(clip.speed)
  const end =
    clip.outPoint ?? clip.sourceOut ?? (mediaDuration || (clip.originalDuration ?? clip.duration ?? 0))
  const range = { sourceIn: start, sourceOut: end, originalDuration: Math.max(0, end - start) }
  return speedMappedSourceTime({ ...clip, ...range }, time, map)
}

/** Like `clipTimeToSourceTime`, held inside the clip's source range. */
export function speedMappedSourceTime(clip: TimedClip, time: number, map?: SpeedTimeMap): number {
  const { speed } = clip
  const start = clip.sourceIn ?? 0
  const length =
    clip.sourceOut != null
      ? clip.sourceOut - start
      : clip.originalDuration || (clip.duration ?? 0) * rateOf(speed)
  if (isConstant(speed)) return start + Math.min(length, Math.max(0, time * rateOf(speed)))
  const curve = speedCurveOf(speed)
  if (!curve) return start + time
  // A piece of a cut clip keeps its share of the old length, which its own half of the curve would not give.
  const duration = clip.duration || speedAdjustedDuration(length, speed)
  return start + sourceFractionAt(duration > 0 ? time / duration : 0, map ?? speedTimeMapOf(curve)) * length
}

function splitCurve(curve: SpeedCurve, cut: number): [SpeedCurve, SpeedCurve] {
  const sorted = sortedPoints(curve)
  if (!sorted.length || !(cut > 0 && cut < 1))
    return [
      { ...curve, points: sorted },
      { ...curve, points: sorted },
    ]
  const atCut = sorted.filter((point) => point.t === cut)
  const v = speedCurveValueAt(curve, cut)
  const left = sorted.filter((point) => point.t < cut).map((point) => ({ ...point, t: point.t / cut }))
  const right = sorted
    .filter((point) => point.t > cut)
    .map((point) => ({ ...point, t: (point.t - cut) / (1 - cut) }))
  left.push({ t: 1, v: atCut[0]?.v ?? v })
  right.unshift({ t: 0, v: atCut.at(-1)?.v ?? v })
  if (left[0]!.t > 0) left.unshift({ t: 0, v: sorted[0]!.v })
  if (right.at(-1)!.t < 1) right.push({ t: 1, v: sorted.at(-1)!.v })
  return [
    { points: left, easing: curve.easing },
    { points: right, easing: curve.easing },
  ]
}

/** The settings of the two pieces of a clip that is cut at a fraction of its length. */
export function splitSpeedAt(
  speed: SpeedSettings | undefined,
  cut: number,
): [SpeedSettings | undefined, SpeedSettings | undefined] {
  if (!speed || isConstant(speed)) return [speed, speed]
  const curve = speed.mode === 'curve' ? speed.curve : speedEffectCurve(speed.effect)
  if (!curve) return [speed, speed]
  const { effect: _, ...rest } = speed
  const [left, right] = splitCurve(curve, cut)
  return [
    { ...rest, mode: 'curve', curve: left },
    { ...rest, mode: 'curve', curve: right },
  ]
}

export function clampSpeedRate(rate: number): number {
  if (rate === Number.POSITIVE_INFINITY) return Number.MAX_VALUE
  return Number.isFinite(rate) ? Math.max(MIN_SPEED_RATE, rate) : 1
}

export function formatSpeedRate(rate: number): string {
  return `${Number.isInteger(rate) ? rate : rate.toFixed(1)}x`
}
