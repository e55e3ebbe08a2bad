import { clipIs, isRemapped, type SpeedSettings, type TimelineClip } from '@/common/project'
import {
  curveLengthOf,
  curveWays,
  playedSourceLength,
  speedAdjustedDuration,
  speedCurveOf,
  withSourceRange,
} from '@/common/speed'
import { changeClocks, placeTimed, type Running } from './timed'

const STEADY = { toSource: (place: number) => place, toClip: (place: number) => place }

const waysOf = (speed: SpeedSettings | undefined) => {
  const curve = speedCurveOf(speed)
  return curve ? curveWays(curve) : STEADY
}

/** Keeps every keyframe at the picture that it was set on, when a clip that lasted so long lasts another time. */
function placesAt(clip: TimelineClip, old: number, speed: SpeedSettings | undefined, now: number) {
  const { toSource } = waysOf(clip.speed)
  const { toClip } = waysOf(speed)
  return (time: number) => toClip(toSource(time / old)) * now
}

const isAsLong = (clip: TimelineClip, speed: SpeedSettings | undefined, duration: number) =>
  clip.duration === duration && !speedCurveOf(clip.speed) && !speedCurveOf(speed)

/** A time remap, also one that is switched off, leads to times of the clip, which move with all others. */
function placeRemapped(clip: TimelineClip, place: (time: number) => number): TimelineClip {
  const moved = placeTimed(clip, place)
  if (!moved.timeRemap) return moved
  const { curveLength, keyframes } = moved.timeRemap
  const timeRemap = {
    ...moved.timeRemap,
    keyframes: keyframes.map((entry, i) => ({ ...entry, value: place(clip.timeRemap!.keyframes[i]!.value) })),
    ...(curveLength !== undefined && { curveLength: place(curveLength) }),
  }
  return { ...moved, timeRemap }
}

export function retime(clip: TimelineClip, speed: SpeedSettings | undefined, duration: number): TimelineClip {
  const old = clip.duration
  if (!(old > 0 && duration > 0) || isAsLong(clip, speed, duration)) return clip
  const moved = placeRemapped(clip, placesAt(clip, old, speed, duration))
  if (!moved.props) return moved
  const longer = duration / old
  const asLong = <Clock extends Running>(clock: Clock): Clock =>
    clock.length
      ? { ...clock, headStart: (clock.headStart ?? 0) * longer, length: clock.length * longer }
      : clock
  const props = { ...moved.props, ...changeClocks(moved, asLong, true) }
  // A title, or a piece of one, shows the same part of its way.
  if (props.titleRun) props.titleRun = asLong(props.titleRun)
  if (props.rollCrawl) {
    const { speed = 50, easeIn = 0, easeOut = 0 } = props.rollCrawl
    const times = { speed: speed / longer, easeIn: easeIn * longer, easeOut: easeOut * longer }
    props.rollCrawl = { ...props.rollCrawl, ...times }
  }
  return { ...moved, props }
}

/** A remapped clip at another speed: it may play any part of its source, so its length tells nothing about that. */
function remappedAt(clip: TimelineClip, speed: SpeedSettings): TimelineClip {
  const played = playedSourceLength(clip)
  const isCurved = speedCurveOf(speed) !== undefined
  const old = (speedCurveOf(clip.speed) && curveLengthOf(clip)) || speedAdjustedDuration(played, clip.speed)
  const now = speedAdjustedDuration(played, speed)
  if (!(old > 0 && now > 0)) return { ...clip, speed }
  const place = placesAt(clip, old, speed, now)
  const moved = placeTimed(clip, place)
  const { curveLength: _, ...timeRemap } = moved.timeRemap!
  const keyframes = timeRemap.keyframes.map((entry) => ({ ...entry, value: place(entry.value) }))
  return {
    ...moved,
    timeRemap: { ...timeRemap, keyframes, ...(isCurved && { curveLength: now }) },
    speed,
    duration: place(clip.duration),
  }
}

/** The clip with other speed settings: as long as they make it, with everything in it at its picture. */
export function atSpeed(old: TimelineClip, speed: SpeedSettings): TimelineClip {
  const clip = withSourceRange(old)
  if (isRemapped(clip)) return remappedAt(clip, speed)
  const duration = speedAdjustedDuration(playedSourceLength(clip), speed)
  return { ...retime(clip, speed, duration), speed, duration }
}

export function timesAsFast(old: TimelineClip, factor: number): TimelineClip {
  if (factor === 1) return old
  const clip = withSourceRange(old)
  const duration = clip.duration / factor
  const faster = { ...retime(clip, clip.speed, duration), duration }
  // Along a curve it plays the same stretch anyway; a title or shape has no pace of its own, as graphics and GIFs do.
  if (clipIs(clip, 'layer') || clip.isToneGenerator || speedCurveOf(clip.speed)) return faster
  return { ...faster, speed: { ...clip.speed, mode: 'standard', rate: (clip.speed?.rate || 1) * factor } }
}

const WAYS = ['transitionIn', 'transition', 'transitionOut', 'crossfadeIn', 'crossfadeOut'] as const
const FADES = ['fadeIn', 'fadeOut', 'fadeInCut', 'fadeOutCut'] as const
const ANIMATIONS = ['in', 'out', 'combo'] as const

/** The clip as one that is played so many times as fast shows it: it also comes and goes in less time. */
export function playedAsFast(old: TimelineClip, factor: number): TimelineClip {
  if (factor === 1) return old
  const clip = timesAsFast(old, factor)
  const faster = <Part extends object>(part: Part, names: readonly (keyof Part)[]): Part => {
    const lengths = names.filter((name) => part[name]).map((name) => [name, Number(part[name]) / factor])
    return { ...part, ...Object.fromEntries(lengths) }
  }
  for (const name of WAYS) if (clip[name]) Object.assign(clip, { [name]: faster(clip[name], ['duration']) })
  if (clip.audio) clip.audio = faster(clip.audio, FADES)
  for (const name of ANIMATIONS) {
    const part = clip.animation?.[name]
    if (part) clip.animation = { ...clip.animation, [name]: faster(part, ['durationMs', 'delayMs']) }
  }
  return clip
}
