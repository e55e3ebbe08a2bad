import { clamp, generateId, hundredths, isNumber, isRecord, mapValues } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { sharedKeyframeEngine } from '@/common/keyframes'
import { isWay } from '@/common/motion'
import {
  clipIs,
  clipPropertiesOf,
  clipProperty,
  type EasingName,
  isSameTime,
  type Keyframe,
  type TimelineClip,
} from '@/common/project'

/** A value that goes from here to there; times are seconds from the start of what moves. */
export interface Move {
  property?: string
  from: number
  to: number
  start: number
  duration: number
  easing: EasingName
}

type Key = Keyframe<number>

const isMoving = (keys: readonly { value: unknown }[]) => new Set(keys.map(({ value }) => value)).size > 1

/** A box whose size moves while its middle stands goes on opening from there. */
export const opensFromMiddle = (size: readonly { value: unknown }[], middle: readonly { value: unknown }[]) =>
  isMoving(size) && !isMoving(middle)

export const keyed = (time: number, value: number, easing: EasingName): Key => ({
  id: generateId('kf'),
  time,
  value,
  easing,
})

/** Where a value is by then, and where it stands while nothing moves it. */
export const valueIn = (keys: readonly Key[], time: number, still: number) =>
  sharedKeyframeEngine.interpolate(keys, time) ?? still

/** From one picture to the next, at any usual rate. */
const JUMP_S = 0.05

/** What turns once more, or is low again where somebody speaks. */
const REPEATED = ['rotation', 'volume']
const OTHER_WAY: Readonly<Record<string, string>> = { x: 'y', y: 'x', posX: 'posY', posY: 'posX' }

const isJump = (before: Key | undefined, key: Key) =>
  before !== undefined && before.value !== key.value && key.time - before.time < JUMP_S

/**
 * The keyframe that begins the move in whose place a new one comes: the same at another time, or one from another side.
 * Nobody means both where they don't fit together; -1 where they do. `next` is wished for with it.
 */
export function replacedMove(
  keys: readonly Key[],
  known: readonly Key[],
  {
    property,
    from,
    to,
    start,
    duration,
  }: Omit<Move, 'from' | 'easing'> & { property: string; from?: number },
  next?: { from?: number; start: number },
): number {
  if (to !== 0 && REPEATED.includes(property)) return -1
  const stands =
    keys.findLast(({ time }) => Math.abs(time - start) < JUMP_S / 2)?.value ??
    valueIn(keys, start, from ?? to)
  const behind = keys.find(({ time }) => time > start + duration)
  const follows = next && !(behind && behind.time < next.start) ? next.from : behind?.value
  const isMet = from === undefined ? stands !== to : stands === from
  if (isMet && (follows ?? to) === to) return -1
  const isKnown = (key: Key) => known.some(({ time }) => time === key.time)
  const old = keys
    .flatMap((key, index) => {
      const end = keys[index + 1]
      const isMove = end?.value === to && key.value !== to && isKnown(key) && isKnown(end)
      // Of two alike, that comes earlier now to which things would not go on.
      const isFar = isMet && key.time < start
      return isMove ? { index, value: key.value, isFar, apart: Math.abs(key.time - start) } : []
    })
    .toSorted((a, b) => Number(a.isFar) - Number(b.isFar) || a.apart - b.apart)
  const comesAsFar = ({ index, value }: { index: number; value: number }) =>
    from !== undefined &&
    (index === 0 || isJump(keys[index - 1], keys[index]!)) &&
    Math.abs(value - to) <= 2 * Math.abs(from - to)
  const found =
    old.find(({ apart }) => apart < JUMP_S / 2) ??
    old.find(({ value }) => from === undefined || value === from) ??
    (isMet || !(property in OTHER_WAY) ? undefined : old.find(comesAsFar))
  return found?.index ?? -1
}

/** What follows a move goes on from where that ends, and not from where things `stood` before. */
function goingOn(keys: readonly Key[], to: number, stood = to, isSound = false): readonly Key[] {
  const next = keys.findIndex(({ value }) => value !== stood)
  if (stood !== to && (next === 0 || (keys[next]?.value === to && !isSound))) return goingOn(keys, to)
  return next > 0 ? [{ ...keys[next - 1]!, value: to }, ...keys.slice(next)] : next < 0 ? [] : keys
}

/** The course of a value with one more move in it, which begins and ends on frames; `old` is one that it replaces. */
export function withMove(known: readonly Key[], move: Move, fps: number, old = -1): Key[] {
  const { property, from, to, start, duration, easing } = move
  const keys = known.toSorted((a, b) => a.time - b.time)
  const onGrid = (time: number) => Math.round(time * fps) / fps
  const first = onGrid(start)
  const last = Math.max(onGrid(first + 1 / fps), onGrid(start + duration))
  const isAt = (key: Key, time: number) => Math.abs(key.time - time) <= 0.5 / fps
  const isBehind = (key: Key) => key.time > last && !isAt(key, last)
  if (old >= 0) {
    const earlier = keys.slice(0, isJump(keys[old - 1], keys[old]!) ? old : old + 1)
    // What only stood there until the old move began goes with it.
    const isEnd = ({ value }: Key, index: number) => index > 0 && value !== earlier[index - 1]!.value
    const before = earlier.slice(0, earlier.findLastIndex(isEnd) + 1)
    return [...withMove(before, move, fps), ...goingOn(keys.slice(old + 1), to).filter(isBehind)]
  }
  const begun = keys.findLastIndex((key) => key.time < first || isAt(key, first))
  const next = keys[begun + 1]
  // An earlier move that isn't over by then leads to this one, which takes the place of its rest.
  const isReplaced = begun >= 0 && next !== undefined && next.value !== keys[begun]!.value
  const before = keys.filter((key) => key.time < first && !isAt(key, first))
  const after = keys.filter((key) => isBehind(key) && !(isReplaced && key === next && key.value !== to))
  const isOnWay = isReplaced && before.includes(keys[begun]!)
  // What stands elsewhere by then jumps, in the last picture before.
  const jump = onGrid(first - 1 / fps)
  const isMet =
    before.length === 0 ||
    isOnWay ||
    valueIn(keys, first, from) === from ||
    before.some((key) => isAt(key, jump))
  const stood = (keys[keys.indexOf(after[0]!) - 1] ?? after[0])?.value
  const following = goingOn(after, to, stood, property === 'volume')
  // What turns once more later on doesn't turn back until then.
  const isRepeated = after.length > 0 && stood !== to && following[0]?.value === stood
  return [
    ...before,
    ...(isMet ? [] : [keyed(jump, valueIn(keys, jump, from), 'hold')]),
    keyed(first, from, easing),
    keyed(last, to, isRepeated ? 'hold' : easing),
    ...following,
  ]
}

/** For how long something is there, in which frame, and how large it is where its corner is told and not its middle. */
export type Seen = readonly [length: number, frame: Size, box?: Size]

/** Whether something waits outside of the frame. */
function isAway(value: number, name: string, [, frame, box]: Seen): boolean {
  const { along } = clipProperty(name)!
  if (!along) return false
  // What still opens there has no size yet.
  const [start, length] = box ? [value, box[along] || 1] : [value + frame[along] / 2, 0]
  return start + length <= 0 || start >= frame[along]
}

/** Where a course is mostly seen: whoever speaks of a title that flies in and out means the place at which it is read. */
function restOf(keys: readonly Key[], name: string, frame: Seen): number {
  const [length] = frame
  const { initial, unit } = clipProperty(name)!
  const [usual] = keys
    .map(({ value }) => value)
    .toSorted((a, b) => Math.abs(a - initial) - Math.abs(b - initial))
  if (unit === '%') return usual!
  const stays = new Map<number, number>()
  // A cut leaves keyframes before the start and behind the end.
  const seen = (time: number) => clamp(time, 0, length)
  const stay = (value: number, from: number, to: number) =>
    stays.set(value, (stays.get(value) ?? 0) + seen(to) - seen(from))
  stay(keys[0]!.value, 0, keys[0]!.time)
  keys.forEach(({ value, time, easing }, index) => {
    const next = keys[index + 1]
    if (!next || next.value === value || easing === 'hold') stay(value, time, next?.time ?? length)
  })
  const byTime = [...stays].toSorted(([, a], [, b]) => b - a)
  const [longest, time] = byTime.find(([value]) => !isAway(value, name, frame)) ?? byTime[0]!
  return time > 0 ? longest : usual!
}

export const courseOf = ({ keyframes }: TimelineClip, name: string) =>
  ((keyframes?.[name] ?? []) as Key[]).toSorted((a, b) => a.time - b.time)

/** The places and sizes at which a clip that moves is mostly seen. */
export const restingProps = (
  clip: TimelineClip,
  frame: Size,
  names = clipPropertiesOf('place', 'opacity'),
): Record<string, number> =>
  Object.fromEntries(
    names.flatMap((name) => {
      const keys = courseOf(clip, name)
      return keys.length > 0 ? [[name, restOf(keys, name, [clip.duration, frame])]] : []
    }),
  )

/** The course of a value that is mostly another one now, with all its moves. */
export function shiftedKeys(keys: readonly Key[], name: string, wanted: number, seen: Seen): Key[] {
  if (keys.length === 0) return []
  const rest = restOf(keys, name, seen)
  const { unit, group, range } = clipProperty(name)!
  const isSize = unit === '%' || group === 'shape'
  const isInside = !isAway(rest, name, seen)
  const shifted = (value: number) => {
    if (isSize && rest > 0) return clamp((value * wanted) / rest, ...range)
    const stays = isInside && isAway(value, name, seen) && Math.abs(value - wanted) > Math.abs(value - rest)
    return stays ? value : value + wanted - rest
  }
  return keys.map((key) => ({ ...key, value: hundredths(shifted(key.value)) }))
}

/** Lets a title or photo that was trimmed come in at its start and leave at its end, as before; all else is as it is there. */
export const keepingWays = (old: TimelineClip, now: TimelineClip): EditorAction[] =>
  Object.keys(clipIs(old, 'endless') ? (old.keyframes ?? {}) : {}).flatMap((property) => {
    const keys = courseOf(old, property)
    const half = old.duration / 2
    const isFound = isWay(keys)
    const leaves = !isFound && Math.abs((keys.at(-1)?.time ?? 0) - old.duration) < JUMP_S
    const keyframes = keys.map((key, index) => {
      const isStart = !isFound && index < 2 && keys[0]!.time < JUMP_S && key.time <= half
      const isEnd = leaves && index > keys.length - 3 && key.time > half
      const by = isStart ? 0 : isEnd ? now.duration - old.duration : old.start - now.start
      return { ...key, time: key.time + by }
    })
    const isInOrder = keyframes.every(({ time }, index) => index === 0 || time > keyframes[index - 1]!.time)
    return isInOrder && isNumber(keys[0]?.value)
      ? [actionWith('SET_KEYFRAMES', { clipId: old.id, property, keyframes })]
      : []
  })

/** What has more was drawn by hand or follows something. */
const MOST_MOVES = 16

/** The moves of a course as they are wished for: whoever says "schneller" means those that are there. */
export function movesIn(property: string, keys: readonly Key[]) {
  const moves = keys.flatMap(({ time, value: from, easing }, index) => {
    const { time: end = time, value: to = from } = keys[index + 1] ?? {}
    const [start, duration] = [hundredths(time), hundredths(end - time)]
    return from === to ? [] : { property, from, to, start, duration, easing }
  })
  return moves.length > MOST_MOVES ? [] : moves.filter(({ duration }) => duration >= JUMP_S)
}

/** Those of a clip that is no shape. */
export const movesOfClip = (clip: TimelineClip) =>
  clipPropertiesOf('place', 'opacity').flatMap((name) => movesIn(name, courseOf(clip, name)))

/** Softer than keyframes ease: so numbers count. */
export function cubicEasing(p: number, easing: string): number {
  if (easing === 'ease-in') return p ** 3
  if (easing === 'ease-out') return 1 - (1 - p) ** 3
  if (easing === 'ease-in-out') return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
  return p
}

/** What comes behind the end makes the whole longer by this. */
const USUAL_S = 5

/** Seconds from a start to the end, for what says no length of its own. */
export const lengthUntil = (end: number, start: number) => (end - start > 1 / 30 ? end - start : USUAL_S)

/** Models take times of the film for those of a clip; nobody would see such a move. */
export const faultOfStart = (start: number, length: number): string | null =>
  start < length
    ? null
    : `start ${start}s lies behind its end — times count from its own start, and it lasts ${length}s`

/** What comes in at its start is not to be missing until then: that is a time of the film, for all that moves with it. */
export function inOwnTime(start: number, moves: unknown): unknown[] {
  const list = Array.isArray(moves) ? moves : []
  const now = list.filter((move) => isRecord(move) && isSameTime(Number(move.start), start))
  if (!now.some(({ property, from }) => from === 0 && /^(opacity|scale)$/.test(property))) return list
  return list.map((one) => (now.includes(one) ? { ...one, start: 0, end: one.end && one.end - start } : one))
}

/** Told of a move to where something is: one that comes in needs to be told from where. */
export const standsThere = (name: string, value: number) =>
  `${name} is ${value} by then already — give from, too, such as 0 for what fades in`

/** Told of a move that goes on behind the end of what moves, such as a fade that never gets dark. */
export const cutOffNotes = (
  property: string,
  { start, duration, to }: Pick<Move, 'start' | 'duration' | 'to'>,
  length: number,
) =>
  start + duration > length + JUMP_S
    ? [
        `${property} never gets to ${to}: that would be at ${hundredths(start + duration)}s, and it ends at ${hundredths(length)}s — let the move begin earlier or last shorter`,
      ]
    : []

/** Told where a new way goes along with an old one: "von oben statt von links" means only one of them. */
export const slantNotes = (
  moves: readonly { property: string; start: number; duration: number }[],
  valueAt: (property: string, time: number) => number,
) =>
  moves.flatMap(({ property, start, duration }) => {
    const other = OTHER_WAY[property]
    if (!other || moves.some((move) => move.property === other)) return []
    const wayOf = (name: string) =>
      [start, start + duration].map((time) => hundredths(valueAt(name, time))) as [number, number]
    const [[stood, stands], [from, to]] = [wayOf(property), wayOf(other)]
    return stood !== stands || from === to
      ? []
      : `${other} goes from ${from} to ${to} meanwhile, as before — if ${property} takes its place, give ${other} from ${to} to ${to} for these times, too`
  })

/** Percent that a model may have written as shares of 1: a fade from 0 to 1. */
export function percentsFrom<Values extends Record<string, number | undefined>>(
  values: Values,
  most: number,
): Values {
  const largest = Math.max(...Object.values(values).filter(isNumber))
  if (largest <= 0 || largest > most / 100) return values
  return mapValues(values, (value) => value && value * 100) as Values
}
