/*
 * Writes keyframes for one clip from entries that are either points, {time, value}, or moves, {to,
 * start, duration}. textKeyframes works on a copy of the clip's map and takes the entries in
 * order, so a later one sees what earlier ones set. An entry that can't be used is left out with a
 * message in errors, and the others still count. What comes back is the whole map, old keyframes
 * included.
 */
import { generateId, isNumber, isRecord, lookUp, recordIn } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import {
  clipPropertiesOf,
  clipProperty,
  isSameTime,
  type Keyframe,
  type KeyframeMap,
  type TimelineClip,
} from '@/common/project'
import {
  cutOffNotes,
  faultOfStart,
  percentsFrom,
  replacedMove,
  slantNotes,
  standsThere,
  withMove,
} from '../moves/course'
import { moveNamed } from '../shapes/tables'
import { numberOfMove } from '../tools/fields'
import { COUNT_EASINGS } from './count'

export const TEXT_KEYFRAME_PROPS: readonly string[] = [
  ...clipPropertiesOf('opacity'),
  ...clipPropertiesOf('place'),
]

/** Texts keep their place as clips do. */
const TEXT_KEYFRAME_ALIASES: Readonly<Record<string, string>> = { x: 'posX', y: 'posY' }

const NUMBERS = ['time', 'value', 'from', 'to', 'start', 'duration', 'end'] as const

type Entry = Partial<Record<(typeof NUMBERS)[number], number>>

/** The numbers of an entry, percent also where it was written as a share. */
function entryOf(given: Record<string, unknown>, property: string): Entry {
  const { unit, range } = clipProperty(property)!
  const numbers: Entry = Object.fromEntries(NUMBERS.map((name) => [name, numberOfMove(given, name, unit)]))
  const { value, from, to } = numbers
  // A % written in one of the three shows that percent is meant, so nothing is rescaled. Otherwise
  // percentsFrom gets the three together, because a number such as 1 alone doesn't tell a share
  // from a percent.
  const isPercent =
    unit === '%' && ![given.value, given.from, given.to].some((one) => String(one).includes('%'))
  return { ...numbers, ...(isPercent && percentsFrom({ value, from, to }, range[1])) }
}

/** The value that a move without one starts from. */
function valueBefore(clip: TimelineClip, keys: Keyframe<number>[], property: string, time: number): number {
  const own = clip.props?.[property]
  return keyframeValueAt({ keys }, 'keys', time, isNumber(own) ? own : clipProperty(property)!.initial)
}

/**
 * duration goes before end: start 1 and end 3 last 2 s, and an end that isn't after the start
 * falls back to 0.5 s.
 */
function lengthOf({ duration, end }: Entry, start: number): number {
  if (duration !== undefined && duration > 0) return duration
  return end !== undefined && end > start ? end - start : 0.5
}

/** The clip's keyframes with those of a request; null when none could be set. */
export function textKeyframes(
  clip: TimelineClip,
  entries: readonly unknown[],
  errors: string[],
  fps = 30,
  names = TEXT_KEYFRAME_PROPS,
): KeyframeMap | null {
  // The lists in this copy are still the clip's own, so a change puts a new list in place and
  // leaves the old one as it was.
  const map: KeyframeMap = { ...clip.keyframes }
  const moves: { property: string; start: number; duration: number }[] = []
  const keysOf = (property: string) => (clip.keyframes?.[property] ?? []) as Keyframe<number>[]
  /** Why an entry was left out. */
  const take = (entry: unknown): string | null => {
    const given = recordIn(entry)
    const name = String(given.property)
    const meant = moveNamed(name)
    // moveNamed leads to the short name and the aliases back to the stored one: posX becomes x and
    // then posX again.
    const property = lookUp(TEXT_KEYFRAME_ALIASES, meant) ?? meant
    if (!names.includes(property))
      return `property "${given.property}" — keyframes take one of ${names.join(', ')}; words over time go in the separate field text_over_time: [{at, text}, …].`
    // value stands in for a missing to, so {value: 50, start: 1, duration: 2} is a move to 50.
    const { time, value, to = value, ...numbers } = entryOf(given, property)
    const start = Math.max(0, time ?? numbers.start ?? 0)
    const isPoint = time !== undefined && value !== undefined
    if (to === undefined) return 'give {time, value} or {to, start, duration} (from is optional).'
    // A point may stand on the very end of the clip; a move that starts there is left to
    // faultOfStart.
    const late = isPoint && start <= clip.duration ? null : faultOfStart(start, clip.duration)
    if (late) return late
    const easing = COUNT_EASINGS.find((candidate) => candidate === given.easing) ?? 'ease-out'
    const known = ((map[property] ?? []) as Keyframe<number>[]).toSorted((a, b) => a.time - b.time)
    const duration = isPoint ? 0 : lengthOf(numbers, start)
    const later = entries
      .slice(entries.indexOf(entry) + 1)
      .find((one) => isRecord(one) && one.property === name)
    const next = later ? entryOf(later as Record<string, unknown>, property) : undefined
    // The index in known of the move that this one takes the place of. A point has -1: known[-1]
    // is undefined, so from falls back to the value at that time.
    const old = isPoint
      ? -1
      : replacedMove(
          known,
          keysOf(property),
          { property, from: numbers.from, to, start, duration },
          next && { from: next.from ?? next.value, start: next.time ?? next.start ?? 0 },
        )
    const { from = known[old]?.value ?? valueBefore(clip, known, property, start) } = numbers
    // Without a from, a move to the value that is there already would change nothing, so the entry
    // is refused rather than written.
    if (!isPoint && numbers.from === undefined && from === to) return standsThere(property, to)
    const point = { id: generateId('kf'), time: start, value: to, easing }
    // Models let a title fly to the middle that had another place, or a pale one become solid.
    const own = clip.props?.[property]
    const isChosen = isNumber(own) && own !== clipProperty(property)!.initial && property !== 'volume'
    if (isChosen && !isPoint && !clip.keyframes?.[property]?.length && own !== from && own !== to)
      errors.push(`${property} was ${own} before, and this move neither begins nor ends there`)
    moves.push({ property, start, duration })
    errors.push(...cutOffNotes(property, { start, duration, to }, clip.duration))
    // A point takes the place of a key at the same time, so the two don't stand side by side.
    map[property] = isPoint
      ? [...known.filter((key) => !isSameTime(key.time, start)), point].sort((a, b) => a.time - b.time)
      : withMove(known, { property, from, to, start, duration, easing }, fps, old)
    return null
  }
  // The calls run in order and change the shared map and errors; null in the result marks an entry
  // that was taken.
  const faults = entries.map(take)
  errors.push(...slantNotes(moves, (property, time) => valueBefore(clip, keysOf(property), property, time)))
  for (const [property, keys] of Object.entries(map)) {
    // A lone point at 2 s on a clip without keys for that property gets a second key one frame
    // earlier, at about 1.967 s with 30 fps, that holds the old value.
    const [only, next] = keys
    // One value at a time is meant from then on, not for the whole clip.
    if (!only || next || only.time <= 0 || clip.keyframes?.[property]?.length) continue
    const value = valueBefore(clip, [], property, 0)
    map[property] = [{ id: generateId('kf'), time: Math.max(0, only.time - 1 / fps), value }, only]
  }
  for (const [index, fault] of faults.entries()) if (fault) errors.push(`keyframes[${index}]: ${fault}`)
  return faults.includes(null) ? map : null
}

export const countKeyframes = (map: KeyframeMap) =>
  Object.fromEntries(
    TEXT_KEYFRAME_PROPS.flatMap((name) => (map[name]?.length ? [[name, map[name].length]] : [])),
  )
