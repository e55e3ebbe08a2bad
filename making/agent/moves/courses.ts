import { hundredths, thousandths } from '@/common/basics'
import { applyEasing } from '@/common/easing'
import { isSameTime, type Keyframe } from '@/common/project'
import { cubicEasing, type Move, replacedMove, valueIn, withMove } from './course'

type Keys = Keyframe<number>[]
type Numbers = readonly number[]
type NamedMove = Move & { property: string }

/** How a number moves, and where it is while it does not. */
export interface Course {
  keys: Keys
  still: number
}

/** Numbers that are stored together, such as both of a place, as moves name them. */
export interface Stored {
  keys: readonly Pick<Keyframe, 'time' | 'easing'>[]
  at: (time: number) => Numbers
  /** Keyframes of what else they depend on: a middle goes along with its box. */
  along?: readonly Keyframe<unknown>[]
}

/** One list of keyframes for numbers that each go their own way; out of step they have one on every frame. */
function joined(own: readonly Course[], along: Stored['along'], fps: number): Keyframe<Numbers>[] {
  const courses = [...own.map(({ keys }) => keys), along ?? []]
  const times = [...new Set(courses.flatMap((keys) => keys.map(({ time }) => time)))].sort((a, b) => a - b)
  const keyAt = (time: number, way: Partial<Keyframe<unknown>> = {}) => ({
    easing: 'linear' as const,
    ...way,
    time,
    value: own.map(({ keys, still }) => valueIn(keys, time, still)),
  })
  return times.flatMap((time, index) => {
    const end = times[index + 1] ?? time
    const ways = courses.flatMap((keys) => {
      const begun = keys.findLastIndex((key) => key.time <= time)
      const [from, to] = [keys[begun], keys[begun + 1]]
      return from && to && from.value !== to.value ? [{ from, to }] : []
    })
    const isInStep = ways.every(
      ({ from, to }) => from.time === time && to.time === end && from.easing === ways[0]!.from.easing,
    )
    if (isInStep) return [keyAt(time, ways[0]?.from)]
    const [first, last] = [time, end].map((one) => Math.round(one * fps)) as [number, number]
    return Array.from({ length: Math.max(1, last - first) }, (_, frame) => keyAt((first + frame) / fps))
  })
}

const isNear = (one: number, other: number) => Math.abs(one - other) <= 0.02

/** As films ease, and as graphics did where their ways were laid down frame by frame. */
const CURVES = (['linear', 'ease-in', 'ease-out', 'ease-in-out'] as const).flatMap((easing) =>
  [applyEasing, cubicEasing].map((curve) => ({ easing, shareAt: (p: number) => curve(p, easing) })),
)

/** Closer than anybody sets them by hand, also once a layer was stretched. */
const FRAMES_S = 0.15

/** What goes one way frame by frame is one move again where an easing tells it. */
function asMoves(keys: Keys): Keys {
  const wayFrom = (index: number) => {
    const [from, to] = [keys[index]!, keys[index + 1]]
    const isFrame = from.easing === 'linear' && to && to.time - from.time < FRAMES_S
    return isFrame ? Math.sign(to.value - from.value) : 0
  }
  const moves: Keys = []
  for (let index = 0; index < keys.length; index++) {
    const from = keys[index]!
    let end = index
    while (wayFrom(end) !== 0 && wayFrom(end) === wayFrom(index)) end++
    const curveTo = (last: number) => {
      const to = keys[last]!
      const isOnWay = (shareAt: (p: number) => number) => {
        for (let at = index + 1; at < last; at++) {
          const share = shareAt((keys[at]!.time - from.time) / (to.time - from.time))
          if (!isNear(from.value + (to.value - from.value) * share, keys[at]!.value)) return false
        }
        return true
      }
      return CURVES.find(({ shareAt }) => isOnWay(shareAt))
    }
    let told: (typeof CURVES)[number] | undefined
    while (end > index + 1 && !(told = curveTo(end))) end--
    moves.push(told ? { ...from, easing: told.easing } : from)
    if (told) index = end - 1
  }
  return moves
}

/** The course of each number, as the keyframes that they share tell it. */
export function coursesOf({ keys, at, along = [] }: Stored): Course[] {
  const others = along.filter(({ time }) => !keys.some((key) => isSameTime(key.time, time)))
  const times = [...keys, ...others].toSorted((a, b) => a.time - b.time)
  return at(times[0]?.time ?? 0).map((still, part) => {
    const moves = asMoves(times.map((key) => ({ ...key, value: thousandths(at(key.time)[part]!) })))
    // Where only another number moves, this one stands.
    const isMoving = ({ value }: Keys[number], index: number) =>
      [moves[index - 1], moves[index + 1]].some((other) => other && !isNear(other.value, value))
    return {
      still: hundredths(still),
      keys: moves.filter(isMoving).map((key) => ({ ...key, value: hundredths(key.value) })),
    }
  })
}

export type Change = (course: Course, name: string) => Course

/** New moves in a course, each in place of the one that it was before. */
export const movedBy =
  (moves: readonly NamedMove[], fps: number): Change =>
  ({ keys: known, still }, name) => {
    const own = moves
      .filter(({ property }) => property === name)
      .map((move) => ({ ...move, from: hundredths(move.from), to: hundredths(move.to) }))
    const withNext = (keys: Keys, move: NamedMove, index: number) =>
      withMove(keys, move, fps, replacedMove(keys, known, move, own[index + 1]))
    return { still, keys: own.reduce(withNext, known) }
  }

/** Stored numbers after a change of each, with what they go along with by then. */
export const changed = (
  stored: Stored,
  names: readonly string[],
  change: Change,
  fps: number,
  along = stored.along,
) =>
  joined(
    coursesOf(stored).map((course, part) => change(course, names[part]!)),
    along,
    fps,
  )
