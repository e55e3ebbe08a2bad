import { isRecord } from '@/common/basics'
import type { Windows } from '@/making/analysis'
import { endOf, type Fields, isTimed, lasting, momentOf, spanOf, startOf } from './findings'
import { EDGE_S } from './mergeShots'
import { isIn, shared } from './windows'

/** How somebody looked at some stretches of a film. */
export interface Look {
  windows: Windows
  /** Those of the film, also as this look found them. */
  shots: readonly Fields[]
  /** Seconds between two pictures: what lasts shorter may have been missed. */
  pause: number
  /** The same of earlier looks there. */
  pauseBefore: number
}

/** Sentences are heard whole, or not at all. */
const isSpeech = (entry: Fields) => 'start' in entry
const lasts = (entry: Fields) => !isSpeech(entry) && (endOf(entry) ?? 0) > startOf(entry)!

/** The pieces of an entry within some stretches. */
function inside(entry: Fields, windows: Windows): Fields[] {
  if (!lasts(entry)) return isIn(momentOf(entry), windows) ? [entry] : []
  const pieces = shared([spanOf(entry)], windows).filter(([from, to]) => to - from > EDGE_S)
  return pieces.map(([from, to]) => lasting(entry, from, to))
}

function outside(entry: Fields, windows: Windows): Fields[] {
  if (!lasts(entry)) return isIn(momentOf(entry), windows) ? [] : [entry]
  const gaps: Windows = []
  let last = Number.NEGATIVE_INFINITY
  for (const [from, to] of windows.toSorted((a, b) => a[0] - b[0])) {
    gaps.push([last, from])
    last = Math.max(last, to)
  }
  return inside(entry, [...gaps, [last, Number.POSITIVE_INFINITY]])
}

const isSame = (one: Fields, other: Fields) =>
  ['text', 'word', 'label'].every((name) => one[name] === other[name])

const placeOf = ({ bbox, bbox_norm }: Fields) => (bbox_norm ?? bbox) as number[] | undefined

function isInPlace(one: Fields, other: Fields): boolean {
  const [a, b] = [placeOf(one), placeOf(other)]
  return !a || !b || (a[0]! < b[2]! && b[0]! < a[2]! && a[1]! < b[3]! && b[1]! < a[3]!)
}

/** Pictures are looked at about once a second. */
const REACH_S = 1

/** Makes what goes on before or behind a finding one with it; null where nothing does. */
function continued(
  known: Fields[],
  found: Fields,
  shots: readonly Fields[],
  isIt: (entry: Fields) => boolean,
): Fields[] | null {
  if (!lasts(found)) return null
  const [start, end] = spanOf(found)
  // Whatever has its place behind a cut is something else; writing may stay.
  const isCut = (from: number, to: number) =>
    'first_s' in found && shots.some((shot) => startOf(shot)! > from + EDGE_S && startOf(shot)! < to - EDGE_S)
  // What is seen at the same time is something else.
  const isNext = (last: number, next: number) => next >= last - EDGE_S && next <= last + REACH_S
  const alike = known.filter((entry) => {
    const [from, to] = spanOf(entry)
    // Hours of a film have thousands of others, so this comes first.
    const isBeside = (isNext(to, start) || isNext(end, from)) && lasts(entry)
    return isBeside && isSame(entry, found) && isIt(entry) && !isCut(Math.min(from, start), Math.max(to, end))
  })
  const before = alike.find((entry) => isNext(endOf(entry)!, start))
  const behind = alike.find((entry) => isNext(end, startOf(entry)!))
  const pieces = [before, behind].filter((entry) => entry !== undefined)
  if (pieces.length === 0) return null
  const from = Math.min(start, ...pieces.map((entry) => startOf(entry)!))
  const to = Math.max(end, ...pieces.map((entry) => endOf(entry)!))
  return [...known.filter((entry) => !pieces.includes(entry)), lasting(pieces[0]!, from, to)]
}

/** What was too short for a look, or lies between its pictures, and where that saw nothing else. */
const isMissed = (entry: Fields, found: readonly Fields[], { windows, pause, pauseBefore }: Look) => {
  const [from, to] = spanOf(entry)
  if ('time_s' in entry)
    return (
      pauseBefore < pause &&
      isIn(from, windows) &&
      !found.some((one) => Math.abs(startOf(one)! - from) <= pauseBefore / 2)
    )
  return (
    lasts(entry) &&
    to - from < pause &&
    windows.some(([begin, end]) => from >= begin && to <= end) &&
    !found.some((one) => shared([spanOf(one)], [[from, to]]).length > 0 && isInPlace(one, entry))
  )
}

/** Both looks began to count at 1. */
function apart(entries: Fields[]): Fields[] {
  const taken = new Set<unknown>()
  let last = entries.reduce((most, { id }) => (typeof id === 'number' ? Math.max(most, id) : most), 0)
  return entries.map((entry) => {
    const isTaken = typeof entry.id === 'number' && taken.has(entry.id)
    taken.add(entry.id)
    return isTaken ? { ...entry, id: ++last } : entry
  })
}

/** Kinds of things are counted over the whole film. */
const isKind = (entry: unknown) => isRecord(entry) && 'detections' in entry
const isOfShot = (entry: unknown) => isRecord(entry) && 'shot' in entry

const without = (entries: unknown[], others: unknown[], name: 'label' | 'shot') => {
  const told = new Set((others as Fields[]).map((other) => other[name]))
  return (entries as Fields[]).filter((entry) => !told.has(entry[name]))
}

/** What was known outside of the windows, then what is new in them: an analysis also hands back what it knew before. */
export function mergedList(before: unknown[], after: unknown[], look: Look): unknown[] {
  const { windows, shots } = look
  if (before.length > 0 && before.every((entry) => typeof entry === 'number')) {
    const kept = before.filter((at) => !isIn(at, windows))
    const found = (after as number[]).filter((at) => isIn(at, windows))
    return [...kept, ...found].sort((a, b) => a - b)
  }
  if (before.length === 0) return after
  if (before.every((entry) => typeof entry === 'string')) return [...new Set([...before, ...after])]
  if (before.every(isKind)) return [...before, ...without(after, before, 'label')]
  if (before.every(isOfShot))
    return [...without(before, after, 'shot'), ...(after as Fields[])].sort(
      (one, other) => Number(one.shot) - Number(other.shot),
    )
  if (!isTimed(before)) return before
  let known = (before as Fields[]).flatMap((entry) => outside(entry, windows))
  const found = (after as Fields[]).flatMap((entry) => inside(entry, windows))
  const missed = (before as Fields[]).filter((entry) => isMissed(entry, found, look))
  const join = (entries: Fields[], isIt: (one: Fields, other: Fields) => boolean) =>
    entries.filter((entry) => {
      const whole = continued(known, entry, shots, (other) => isIt(entry, other))
      known = whole ?? known
      return !whole
    })
  // Writing may scroll.
  const left = join(found, (one, other) => 'text' in one || isInPlace(one, other))
  // Whoever moves has another place by now: who was there all the time is the only one that is left.
  const isAlone = (one: Fields, all: Fields[]) =>
    !all.some(
      (other) => other !== one && isSame(one, other) && shared([spanOf(one)], [spanOf(other)]).length > 0,
    )
  const isWhole = (entry: Fields) =>
    (before as Fields[]).some((one) => startOf(one) === startOf(entry) && endOf(one) === endOf(entry))
  const isHalved = (entry: Fields) =>
    windows.some(([from, to]) => endOf(entry) === from || startOf(entry) === to) && !isWhole(entry)
  const added = join(
    left,
    (one, other) =>
      'first_s' in one && isAlone(one, left) && isHalved(other) && isAlone(other, known.filter(isHalved)),
  )
  return apart([...known, ...missed, ...added].sort((a, b) => startOf(a)! - startOf(b)!))
}
