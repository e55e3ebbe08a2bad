import { hundredths } from '@/common/basics'
import { applyEasing } from '@/common/easing'
import { sharedKeyframeEngine } from '@/common/keyframes'
import { isSameTime, type Keyframe } from '@/common/project'
import { cubicEasing, type Move, withMove, withoutLastMove } from './course'

type Keys = Keyframe<number>[]
type Numbers = readonly number[]
type NamedMove = Move & { property: string }

/** How a number moves, and where it is while it does not. */
interface Course {
  keys: Keys
  still: number
}

/** Numbers that are stored together, such as both of a place, as moves name them. */
export interface Stored {
  keys: readonly Pick<Keyframe, 'time' | 'easing'>[]
  at: (time: number) => Numbers
  /** The course of each, as it was kept with them. */
  courses?: readonly Readonly<Keys>[]
  /** Keyframes of what else they depend on: a middle goes along with its box. */
  along?: readonly Keyframe<unknown>[]
}

const valueAt = ({ keys, still }: Course, time: number) =>
  sharedKeyframeEngine.interpolate(keys, time) ?? still

/** One list of keyframes for numbers that each go their own way; out of step they have one on every frame. */
function joined(own: readonly Course[], along: Stored['along'], fps: number): Keyframe<Numbers>[] {
  const courses = [...own.map(({ keys }) => keys), along ?? []]
  const times = [...new Set(courses.flatMap((keys) => keys.map(({ time }) => time)))].sort((a, b) => a - b)
  const keyAt = (time: number, way: Partial<Keyframe<unknown>> = {}) => ({
    easing: 'linear' as const,
    ...way,
    time,
    value: own.map((course) => valueAt(course, time)),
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

const isNear = (one: number, other: number, most = 0.02) => Math.abs(one - other) <= most

/** As films ease, and as graphics did where their ways were laid down frame by frame. */
const CURVES = (['linear', 'ease-in', 'ease-out', 'ease-in-out'] as const).flatMap((easing) =>
  [applyEasing, cubicEasing].map((curve) => ({ easing, shareAt: (p: number) => curve(p, easing) })),
)

/** What goes one way frame by frame is one move again where an easing tells it to the pixel. */
function asMoves(keys: Keys, fps: number): Keys {
  const wayFrom = (index: number) => {
    const [from, to] = [keys[index]!, keys[index + 1]]
    return to && to.time - from.time < 1.5 / fps ? Math.sign(to.value - from.value) : 0
  }
  const moves: Keys = []
  for (let index = 0; index < keys.length; index++) {
    const from = keys[index]!
    let end = index
    while (wayFrom(end) !== 0 && wayFrom(end) === wayFrom(index)) end++
    const to = keys[end]!
    const isOnWay = (shareAt: (p: number) => number) =>
      keys.slice(index, end).every(({ time, value }) => {
        const share = shareAt((time - from.time) / (to.time - from.time))
        return isNear(from.value + (to.value - from.value) * share, value, 1)
      })
    const told = end > index + 1 && CURVES.find(({ shareAt }) => isOnWay(shareAt))
    moves.push(told ? { ...from, easing: told.easing } : from)
    if (told) index = end - 1
  }
  return moves
}

/** The single courses: as they were kept, while they still give the keyframes that are stored, else read from these. */
function coursesOf({ keys, at, courses, along }: Stored, fps: number): Course[] {
  const start = keys[0]?.time ?? 0
  // Kept from the first keyframe on, they go with it where a clip is cut or a layer hung on another one.
  const kept = at(start).map((still, part) => ({
    still: hundredths(still),
    keys: (courses?.[part] ?? []).map((key) => ({
      ...key,
      time: Math.round((key.time + start) * fps) / fps,
      value: hundredths(key.value + still),
    })),
  }))
  const made = joined(kept, along, fps)
  const isKept =
    made.length === keys.length &&
    made.every(({ time, value, easing }, index) => {
      const key = keys[index]!
      const isSameWay = index === keys.length - 1 || easing === (key.easing ?? 'linear')
      const isThere = at(time).every((one, part) => isNear(one, value[part]!))
      return isSameWay && isThere && isSameTime(time, key.time)
    })
  if (isKept) return kept
  const all = [
    ...keys,
    ...(along ?? []).filter(({ time }) => !keys.some((key) => isSameTime(key.time, time))),
  ]
  const own = all.toSorted((a, b) => a.time - b.time)
  return kept.map(({ still }, part) => {
    const moves = asMoves(
      own.map((key) => ({ ...key, value: hundredths(at(key.time)[part]!) })),
      fps,
    )
    // Where only another number moves, this one stands.
    const isMoving = ({ value }: Keys[number], index: number) =>
      [moves[index - 1], moves[index + 1]].some((other) => other && !isNear(other.value, value))
    return { still, keys: moves.filter(isMoving) }
  })
}

/** A course with new moves in it; the last one takes the place of the same move at another time. */
export function withMoves(known: Keys, moves: readonly NamedMove[], fps: number): Keys {
  return moves.reduce<Keys>((keys, given, index) => {
    const move = { ...given, from: hundredths(given.from), to: hundredths(given.to) }
    // What turns once more is meant so, and so are several alike moves of one wish.
    const isRepeated = index < moves.length - 1 || (move.property === 'rotation' && move.to !== 0)
    const isAnew = !isRepeated && known.includes(keys.at(-1)!)
    return withMove(isAnew ? withoutLastMove(keys, move.to, move.from) : keys, move, fps)
  }, known)
}

/** Stored numbers with new moves of each, by the names of these moves, and with what they go along with by then. */
export function moved(
  stored: Stored,
  names: readonly string[],
  moves: readonly NamedMove[],
  fps: number,
  along = stored.along,
) {
  const own = coursesOf(stored, fps).map(({ keys, still }, part) => ({
    still,
    keys: withMoves(
      keys,
      moves.filter(({ property }) => property === names[part]),
      fps,
    ),
  }))
  const keys = joined(own, along, fps)
  const start = keys[0]?.time ?? 0
  const courses = own.map((course) =>
    course.keys.map((key) => ({ ...key, time: key.time - start, value: key.value - valueAt(course, start) })),
  )
  return { keys, courses }
}
