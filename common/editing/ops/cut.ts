import { type KeyframeMap, sourceRange, sourceRangeOf, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, speedCurveOf, speedPart, splitSpeedAt } from '@/common/speed'

type Timed = { time: number }

/** Times count from the clip's start, so they move when the start does. */
export const shiftTimes = <T extends Timed>(list: T[], by: number): T[] =>
  by ? list.map((entry) => ({ ...entry, time: entry.time + by })) : list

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

type ListChange = <T extends Timed>(list: T[]) => T[]

const changeMap = (map: KeyframeMap, change: ListChange): KeyframeMap =>
  Object.fromEntries(Object.entries(map).map(([property, list]) => [property, change(list)]))

/** Applies one change to everything in a clip that has its time there. */
export function changeAnimations(clip: TimelineClip, change: ListChange): TimelineClip {
  const next = { ...clip }
  if (clip.keyframes) next.keyframes = changeMap(clip.keyframes, change)
  if (clip.props?.stabilizationKeyframes)
    next.props = {
      ...clip.props,
      stabilizationKeyframes: changeMap(clip.props.stabilizationKeyframes, change),
    }
  if (clip.sourceTextKeyframes) next.sourceTextKeyframes = change(clip.sourceTextKeyframes)
  if (clip.timeRemap) next.timeRemap = { ...clip.timeRemap, keyframes: change(clip.timeRemap.keyframes) }
  if (clip.effectInstances)
    next.effectInstances = clip.effectInstances.map((effect) =>
      effect.keyframes
        ? { ...effect, keyframes: changeMap(effect.keyframes as KeyframeMap, change) }
        : effect,
    )
  if (clip.bezierMasks)
    next.bezierMasks = clip.bezierMasks.map((mask) =>
      mask.keyframes?.vertices
        ? { ...mask, keyframes: { ...mask.keyframes, vertices: change(mask.keyframes.vertices) } }
        : mask,
    )
  if (clip.puppetPins)
    next.puppetPins = clip.puppetPins.map((pin) =>
      pin.keyframes ? { ...pin, keyframes: change(pin.keyframes) } : pin,
    )
  if (clip.markers) next.markers = change(clip.markers)
  return next
}

const shiftNumbers = (times: readonly number[], by: number) => times.map((time) => time + by)

/** Moves what else counts from the clip's start: the words of a caption or title and the stretch of a loop. */
function shiftSpans(clip: TimelineClip, by: number): TimelineClip {
  const { captionData, animation, props } = clip
  const next = { ...clip }
  const { wordTimes, wordActive } = (props ?? {}) as {
    wordTimes?: number[] | null
    wordActive?: { times?: number[] } | null
  }
  if (wordTimes) next.props = { ...next.props, wordTimes: shiftNumbers(wordTimes, by) }
  if (wordActive?.times)
    next.props = { ...next.props, wordActive: { ...wordActive, times: shiftNumbers(wordActive.times, by) } }
  if (captionData?.words) {
    const words = captionData.words.map((word) => ({ ...word, start: word.start + by, end: word.end + by }))
    next.captionData = { ...captionData, words }
  }
  if (animation?.loop) {
    const { startMs = 0, endMs } = animation.loop
    const moved = { startMs: startMs + by * 1000, ...(endMs !== undefined && { endMs: endMs + by * 1000 }) }
    next.animation = { ...animation, loop: { ...animation.loop, ...moved } }
  }
  return next
}

type Running = { headStart?: number }

/** A title passes once over its clip; a piece of it shows a part of the way. */
function keepPassing(clip: TimelineClip, from: number): Partial<TimelineClip> {
  const { titleMode, rollCrawl, titleRun } = clip.props ?? {}
  if (!titleMode && !rollCrawl) return {}
  const { headStart, length } = titleRun ?? { headStart: 0, length: clip.duration }
  return { props: { ...clip.props, titleRun: { headStart: headStart + from, length } } }
}

/** What moves by itself begins with the clip. After a cut it goes on instead, also when that edge is moved. */
export function keepRunning(clip: TimelineClip, headMovedBy: number, isCut: boolean): TimelineClip {
  const later = <T extends Running>(running: T): T =>
    isCut || running.headStart
      ? { ...running, headStart: Math.max(0, (running.headStart ?? 0) + headMovedBy) }
      : running
  const next = { ...clip }
  if (clip.effectInstances) next.effectInstances = clip.effectInstances.map(later)
  const { expressions, particleEmitter, textAnimators } = clip.props ?? {}
  if (expressions) {
    const changed = Object.entries(expressions).map(([property, expression]) => [property, later(expression)])
    next.props = { ...next.props, expressions: Object.fromEntries(changed) }
  }
  if (particleEmitter) next.props = { ...next.props, particleEmitter: later(particleEmitter as Running) }
  if (Array.isArray(textAnimators))
    next.props = { ...next.props, textAnimators: textAnimators.map(later<Running>) }
  return next
}

/** Everything in the clip stays at its picture when the clip's head moves. */
export function keepAnimations(clip: TimelineClip, headMovedBy: number): TimelineClip {
  if (Math.abs(headMovedBy) < 1e-9) return clip
  const passing = clip.props?.titleRun ? { ...clip, ...keepPassing(clip, headMovedBy) } : clip
  const moved = keepRunning(shiftSpans(passing, -headMovedBy), headMovedBy, false)
  return changeAnimations(moved, (list) => shiftTimes(list, -headMovedBy))
}

/** A time remap names places in the whole stretch of source, so a piece of the clip keeps all of it. */
export const playing = (clip: TimelineClip, from: number, to: number): Partial<TimelineClip> =>
  clip.timeRemap?.enabled ? {} : sourceRange(from, to)

/** The speed of a clip that begins and ends at other times of it, which may lie outside: the same pictures as fast. */
export function playingAsFast(clip: TimelineClip, from: number, to: number): Partial<TimelineClip> {
  const { speed, duration, timeRemap } = clip
  const isWhole = Math.abs(from) < 1e-9 && Math.abs(to - duration) < 1e-9
  if (isWhole || !speedCurveOf(speed) || timeRemap?.enabled || !(duration > 0)) return {}
  return { speed: speedPart(speed, from / duration, to / duration) }
}

/** What belongs to the edge where a clip begins or ends, and so to no piece that lost that edge. */
function dropEdge(clip: TimelineClip, edge: 'start' | 'end') {
  const keys =
    edge === 'start'
      ? (['transitionIn', 'transition', 'crossfadeIn'] as const)
      : (['transitionOut', 'crossfadeOut'] as const)
  for (const key of keys) delete clip[key]
  const fade = edge === 'start' ? 'fadeIn' : 'fadeOut'
  if (clip.audio?.[fade]) clip.audio = { ...clip.audio, [fade]: 0 }
  const part = edge === 'start' ? 'in' : 'out'
  if (clip.animation?.[part]) clip.animation = { ...clip.animation, [part]: null }
}

/**
 * The piece of a clip between two times inside it, at its place on the timeline and with the same pictures,
 * sound and animation that the whole clip shows there. Every cut of the editor goes through here.
 */
export function pieceOf(clip: TimelineClip, from: number, to: number, id: string): TimelineClip {
  const range = sourceRangeOf(clip)
  const whole = { ...clip, ...sourceRange(range.in, range.out), ...keepPassing(clip, from) }
  const atStart = from <= 0
  const atEnd = to >= clip.duration
  const slice: ListChange = (list) => sliceTimes(list, from, to)
  const piece: TimelineClip = {
    ...changeAnimations(atStart ? whole : keepRunning(shiftSpans(whole, -from), from, true), slice),
    ...playing(
      clip,
      atStart ? range.in : clipTimeToSourceTime(whole, from),
      atEnd ? range.out : clipTimeToSourceTime(whole, to),
    ),
    id,
    start: clip.start + from,
    duration: to - from,
  }
  if (clip.speed) {
    const tail = atStart ? clip.speed : splitSpeedAt(clip.speed, from / clip.duration)[1]
    piece.speed = atEnd ? tail : splitSpeedAt(tail, (to - from) / (clip.duration - from))[0]
  }
  if (clip.markers)
    piece.markers = shiftTimes(
      clip.markers.filter(({ time }) => (atStart || time >= from) && (atEnd || time < to)),
      -from,
    )
  if (!atStart) dropEdge(piece, 'start')
  if (!atEnd) dropEdge(piece, 'end')
  return piece
}

/** Cuts a clip at a timeline time inside it. */
export function cutClip(
  clip: TimelineClip,
  time: number,
  [leftSuffix, rightSuffix]: [string, string] = ['_a', '_b'],
): [TimelineClip, TimelineClip] {
  const at = time - clip.start
  return [pieceOf(clip, 0, at, clip.id + leftSuffix), pieceOf(clip, at, clip.duration, clip.id + rightSuffix)]
}
