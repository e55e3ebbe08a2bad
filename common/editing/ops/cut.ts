import { findAnimationPreset, findComboPreset } from '@/common/animations'
import { mapValues, pick } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import {
  type ClipAnimation,
  type ClipAnimationPart,
  clipFieldsWhere,
  type EffectInstance,
  isRemapped,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import {
  clipTimeToSourceTime,
  curveLengthOf,
  sourceRangeOf,
  speedAdjustedDuration,
  speedCurveOf,
  speedPart,
  withSourceRange,
} from '@/common/speed'
import { byTime } from './keyframes'
import {
  changeClocks,
  changeRemap,
  changeTimed,
  isPassing,
  type ListChange,
  placeSpans,
  placeTimed,
  READ_CLIP,
  shiftTimes,
  type Timed,
} from './timed'

/**
 * The entries of a stretch, counted from its start. The next ones outside stay too, so that an animation that
 * runs across the cut looks the same on both sides.
 */
function sliceTimes<T extends Timed>(list: T[], from: number, to: number): T[] {
  const first = Math.max(
    0,
    list.findLastIndex((entry) => entry.time <= from),
  )
  const next = list.findIndex((entry) => entry.time >= to)
  return shiftTimes(list.slice(first, next < 0 ? undefined : next + 1), -from)
}

/** A title passes once over its clip, as do a shape on its path and a look; a piece of it shows a part of the way. */
function keepPassing(clip: TimelineClip, from: number): Partial<TimelineClip> {
  if (!isPassing(clip)) return {}
  const { headStart, length } = clip.props?.titleRun ?? { headStart: 0, length: clip.duration }
  return { props: { ...clip.props, titleRun: { headStart: headStart + from, length } } }
}

/** What letters and expressions do over the length of their clip, they do at the same pace in a piece of it. */
export function keepPace(clip: TimelineClip): Partial<TimelineClip> {
  const props = changeClocks(
    clip,
    (clock) => ({ ...clock, length: clock.length ?? (clock.headStart ?? 0) + clip.duration }),
    true,
  )
  return props ? { props } : {}
}

/** What moves by itself begins with the clip. After a cut it goes on instead, also when that edge is moved. */
export function keepRunning(clip: TimelineClip, headMovedBy: number, isCut: boolean): TimelineClip {
  const later = <Clock extends { headStart?: number; stands?: boolean }>(clock: Clock): Clock =>
    !clock.stands && (isCut || clock.headStart)
      ? { ...clock, headStart: Math.max(0, (clock.headStart ?? 0) + headMovedBy) }
      : clock
  const props = changeClocks(clip, later)
  return {
    ...clip,
    ...(clip.effectInstances && { effectInstances: clip.effectInstances.map(later) }),
    ...(props && { props }),
  }
}

const FADES = { in: ['fadeIn', 'fadeInCut'], out: ['fadeOut', 'fadeOutCut'] } as const

/** A cut fade of the sound stays at its moment when that edge moves into the clip. */
function keepFading(clip: TimelineClip, side: 'in' | 'out', edgeMovedBy: number): TimelineClip {
  const [, cut] = FADES[side]
  const before = clip.audio?.[cut]
  return before ? { ...clip, audio: { ...clip.audio, [cut]: Math.max(0, before + edgeMovedBy) } } : clip
}

/** A way in or out that began outside of the clip stays at its picture when that edge moves into the clip. */
function keepOnWay(old: TimelineClip, side: 'in' | 'out', edgeMovedBy: number): TimelineClip {
  const clip = keepFading(old, side, edgeMovedBy)
  const part = clip.animation?.[side]
  if (!part?.delayMs || part.delayMs > 0) return clip
  const delayMs = Math.min(0, part.delayMs - edgeMovedBy * 1000)
  return { ...clip, animation: { ...clip.animation, [side]: { ...part, delayMs } } }
}

/** Everything in the clip stays at its picture when the clip's head moves. */
export function keepAnimations(clip: TimelineClip, headMovedBy: number): TimelineClip {
  if (Math.abs(headMovedBy) < 1e-9) return clip
  const coming = keepOnWay(clip, 'in', headMovedBy)
  const passing = clip.props?.titleRun ? { ...coming, ...keepPassing(clip, headMovedBy) } : coming
  return placeTimed(keepRunning(passing, headMovedBy, false), (time) => time - headMovedBy)
}

/**
 * What a clip plays that begins and ends at other times of it, which may lie outside: the same pictures as fast. A time
 * remap names places in the whole stretch of source and of its speed curve, so a piece of the clip keeps all of both.
 */
export function playing(
  clip: TimelineClip,
  from: number,
  to: number,
  source: { in: number; out: number },
): Partial<TimelineClip> {
  const { speed, duration } = clip
  const isCurved = speedCurveOf(speed) !== undefined && duration > 0
  if (isRemapped(clip)) {
    const whole = sourceRangeOf(clip)
    return {
      ...sourceRange(whole.in, whole.out),
      ...(isCurved && { timeRemap: { ...clip.timeRemap, curveLength: curveLengthOf(clip) } }),
    }
  }
  const isWhole = Math.abs(from) < 1e-9 && Math.abs(to - duration) < 1e-9
  // At an even speed the length tells where it ends.
  const out = isCurved ? source.out : source.in + (to - from) / speedAdjustedDuration(1, speed)
  return {
    ...sourceRange(source.in, out),
    ...(isCurved && !isWhole && { speed: speedPart(speed, from / duration, to / duration) }),
  }
}

/** The clip with other edges, at times of it that may lie outside; all in it stays at its picture. */
export function withEdges(
  clip: TimelineClip,
  from: number,
  to: number,
  source: { in: number; out: number },
): TimelineClip {
  const same = { ...clip, ...playing(clip, from, to, source) }
  return { ...keepOnWay(keepAnimations(same, from), 'out', clip.duration - to), duration: to - from }
}

/** A way in and out at once as two, each of which a cut may end. */
function inHalves({ presetId, ...timing }: ClipAnimationPart): ClipAnimation {
  const combo = findComboPreset(presetId)
  if (!combo) return {}
  const durationMs = timing.durationMs || combo.defaultDurationMs
  return {
    in: { ...timing, durationMs, presetId: combo.inPresetId },
    out: { ...timing, durationMs, presetId: combo.outPresetId },
  }
}

/** What is left of a way in behind a cut, or of a way out before one. */
function restOfWay(part: ClipAnimationPart, cutOff: number): ClipAnimationPart | null {
  const durationMs = part.durationMs || findAnimationPreset(part.presetId)?.defaultDurationMs || 0
  const delayMs = (part.delayMs ?? 0) - cutOff * 1000
  return delayMs + durationMs > 0.001 ? { ...part, delayMs } : null
}

const ON_EDGE = { start: clipFieldsWhere('of', 'start'), end: clipFieldsWhere('of', 'end') }

/** What belongs to the edge where a clip begins or ends, and so to no piece that lost that edge. */
function dropEdge(clip: TimelineClip, edge: 'start' | 'end', cutOff: number) {
  for (const key of ON_EDGE[edge]) delete clip[key]
  const { animation, audio } = clip
  const side = edge === 'start' ? 'in' : 'out'
  const [fade, cut] = FADES[side]
  if (audio?.[fade]) {
    const gone = (audio[cut] ?? 0) + cutOff
    clip.audio = { ...audio, ...(gone < audio[fade] ? { [cut]: gone } : { [fade]: 0, [cut]: 0 }) }
  }
  const { [side]: part, ...others } = (animation?.combo ? inHalves(animation.combo) : animation) ?? {}
  const rest = part && restOfWay(part, cutOff)
  if (part) clip.animation = rest || !animation?.combo ? { ...others, [side]: rest } : others
}

/** A piece that is changed with its whole gets nothing at a cut, and keeps what it has there. */
export function keepEdge(changed: TimelineClip, old: TimelineClip, edge: 'start' | 'end'): TimelineClip {
  if (changed === old) return old
  const piece = { ...changed }
  dropEdge(piece, edge, Number.POSITIVE_INFINITY)
  const same = (['audio', 'animation'] as const).filter((part) => changed[part] === old[part])
  return { ...piece, ...pick(old, [...ON_EDGE[edge], ...same]) }
}

/** What moves by itself has come as far as it was fast until here, so its speeds keep all their keyframes. */
function keepPast(effect: EffectInstance, { keyframes }: EffectInstance, from: number): EffectInstance {
  const next = { ...effect, keyframes: { ...effect.keyframes } }
  for (const parameter of getEffectDefinition(effect.effectId)?.parameters ?? []) {
    const list = 'hasPast' in parameter && keyframes?.[parameter.name]
    if (list) next.keyframes[parameter.name] = shiftTimes(list, -from)
  }
  return next
}

const readsKeyframes = ({ props }: TimelineClip) =>
  Object.values(props?.expressions ?? {}).some((expression) => READ_CLIP.has(expression?.type))

/**
 * The piece of a clip between two times inside it, at its place on the timeline and with the same pictures,
 * sound and animation that the whole clip shows there. Every cut of the editor goes through here.
 */
export function pieceOf(clip: TimelineClip, from: number, to: number, id: string): TimelineClip {
  const range = sourceRangeOf(clip)
  const atStart = from <= 0
  const atEnd = to >= clip.duration
  const whole = withSourceRange(clip)
  const played = playing(clip, from, to, {
    in: atStart ? range.in : clipTimeToSourceTime(whole, from),
    out: atEnd ? range.out : clipTimeToSourceTime(whole, to),
  })
  const passing = { ...whole, ...keepPassing(clip, from), ...played }
  const same = atStart && atEnd ? passing : { ...passing, ...keepPace(passing) }
  // Pins are keyed in any order.
  const slice: ListChange = (list) => sliceTimes(list.toSorted(byTime), from, to)
  const piece: TimelineClip = {
    ...changeTimed(
      atStart
        ? same
        : keepRunning(
            placeSpans(same, (time) => time - from),
            from,
            true,
          ),
      slice,
    ),
    id,
    start: clip.start + from,
    duration: to - from,
  }
  if (clip.keyframes && readsKeyframes(clip))
    piece.keyframes = mapValues(clip.keyframes, (list) => shiftTimes(list, -from))
  // A remap needs two keyframes, and those far away say where to it goes on.
  if (clip.timeRemap) piece.timeRemap = changeRemap(same.timeRemap!, (list) => shiftTimes(list, -from))
  if (!atStart && clip.effectInstances)
    piece.effectInstances = piece.effectInstances!.map((effect, i) =>
      keepPast(effect, clip.effectInstances![i]!, from),
    )
  if (clip.markers)
    piece.markers = shiftTimes(
      clip.markers.filter(({ time }) => (atStart || time >= from) && (atEnd || time < to)),
      -from,
    )
  if (!atStart) dropEdge(piece, 'start', from)
  if (!atEnd) dropEdge(piece, 'end', clip.duration - to)
  return piece
}

export function cutClip(
  clip: TimelineClip,
  time: number,
  [leftSuffix, rightSuffix]: [string, string] = ['_a', '_b'],
): [TimelineClip, TimelineClip] {
  const at = time - clip.start
  return [pieceOf(clip, 0, at, clip.id + leftSuffix), pieceOf(clip, at, clip.duration, clip.id + rightSuffix)]
}
