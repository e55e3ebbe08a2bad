import { clamp, generateId, hundredths, isNumber, isRecord } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import {
  clipPropertiesOf,
  clipProperty,
  type EasingName,
  isSameTime,
  type Keyframe,
  type TimelineClip,
} from '@/common/project'

/** A value that goes from here to there; times are seconds from the start of what moves. */
export interface Move {
  from: number
  to: number
  start: number
  duration: number
  easing: EasingName
}

type Key = Keyframe<number>

const keyed = (time: number, value: number, easing: EasingName): Key => ({
  id: generateId('kf'),
  time,
  value,
  easing,
})

/** The course of a value with one more move in it, which begins and ends on frames. */
export function withMove(known: readonly Key[], move: Move, fps: number): Key[] {
  const { from, to, start, duration, easing } = move
  const keys = known.toSorted((a, b) => a.time - b.time)
  const onGrid = (time: number) => Math.round(time * fps) / fps
  const first = onGrid(start)
  const last = Math.max(onGrid(first + 1 / fps), onGrid(start + duration))
  const isAt = (key: Key, time: number) => Math.abs(key.time - time) <= 0.5 / fps
  const begun = keys.findLastIndex((key) => key.time < first || isAt(key, first))
  const next = keys[begun + 1]
  // An earlier move that isn't over by then leads to this one, which takes the place of its rest.
  const isReplaced = begun >= 0 && next !== undefined && next.value !== keys[begun]!.value
  const before = keys.filter((key) => key.time < first && !isAt(key, first))
  const after = keys.filter((key) => key.time > last && !isAt(key, last) && !(isReplaced && key === next))
  const isOnWay = isReplaced && before.includes(keys[begun]!)
  const valueAt = (time: number) => keyframeValueAt({ keys }, 'keys', time, from)
  // What stands elsewhere by then jumps, in the last picture before.
  const jump = onGrid(first - 1 / fps)
  const isMet =
    before.length === 0 || isOnWay || valueAt(first) === from || before.some((key) => isAt(key, jump))
  return [
    ...before,
    ...(isMet ? [] : [keyed(jump, valueAt(jump), 'hold')]),
    keyed(first, from, easing),
    keyed(last, to, easing),
    ...after,
  ]
}

/** From one picture to the next, at any usual rate. */
const JUMP_S = 0.05

/** The course without its last move where that is wished for at another time: nothing goes away, comes back and goes again. */
export function withoutLastMove(keys: Key[], to: number, from?: number): Key[] {
  const begun = keys.findLastIndex(({ value }) => value !== to)
  const [before, old] = [keys[begun - 1], keys[begun]]
  const isSame = old && begun < keys.length - 1 && (from === undefined ? old.value !== 0 : old.value === from)
  if (!isSame) return keys
  const isJumpedTo = before && before.value !== old.value && old.time - before.time < JUMP_S
  const rest = keys.slice(0, isJumpedTo ? begun : begun + 1)
  // What only stood there until the move began goes with it.
  const isEnd = ({ value }: Key, index: number) => index > 0 && value !== rest[index - 1]!.value
  return rest.slice(0, rest.findLastIndex(isEnd) + 1)
}

/** Where a course is mostly: whoever speaks of a title that flies in and out means the place at which it is read. */
function restOf(keys: readonly Key[], name: string, length: number): number {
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
  const [longest, time] = [...stays].toSorted(([, a], [, b]) => b - a)[0]!
  return time > 0 ? longest : usual!
}

const courseOf = ({ keyframes }: TimelineClip, name: string) =>
  ((keyframes?.[name] ?? []) as Key[]).toSorted((a, b) => a.time - b.time)

/** The places and sizes at which a clip that moves is mostly seen. */
export const restingProps = (clip: TimelineClip): Record<string, number> =>
  Object.fromEntries(
    clipPropertiesOf('place', 'opacity').flatMap((name) => {
      const keys = courseOf(clip, name)
      return keys.length > 0 ? [[name, restOf(keys, name, clip.duration)]] : []
    }),
  )

/** The course of a value that is mostly another one now, with all its moves. */
export function shiftedCourse(clip: TimelineClip, name: string, wanted: number): Key[] {
  const keys = courseOf(clip, name)
  if (keys.length === 0) return keys
  const rest = restOf(keys, name, clip.duration)
  const { unit, range } = clipProperty(name)!
  const shifted = (value: number) =>
    unit === '%' && rest > 0 ? clamp((value * wanted) / rest, ...range) : value + wanted - rest
  return keys.map((key) => ({ ...key, value: hundredths(shifted(key.value)) }))
}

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

/** What comes in by a move at its start is not to be missing until then: that is a time of the film. */
export const inOwnTime = (start: number, moves: unknown): unknown[] =>
  (Array.isArray(moves) ? moves : []).map((move) => {
    const comesIn = isRecord(move) && ['opacity', 'scale'].includes(String(move.property)) && move.from === 0
    return comesIn && isNumber(move.start) && isSameTime(move.start, start) ? { ...move, start: 0 } : move
  })

/** Told of a move to where something is: one that comes in needs to be told from where. */
export const standsThere = (name: string, value: number) =>
  `${name} is ${value} by then already — give from, too, such as 0 for what fades in`

const OTHER_WAY: Readonly<Record<string, string>> = { x: 'y', y: 'x', posX: 'posY', posY: 'posX' }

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
  const given = Object.values(values).filter((value) => value !== undefined)
  const largest = Math.max(...given)
  if (given.length === 0 || largest <= 0 || largest > most / 100) return values
  const scaled = Object.entries(values).map(([name, value]) => [name, value && value * 100])
  return Object.fromEntries(scaled) as Values
}
