import { getOrMake } from '@/common/basics'
import {
  areOfOneClip,
  type Composition,
  clipEnd,
  inTimeOrder,
  isMainTrack,
  type TimelineClip,
} from '@/common/project'
import { withEachClip } from './room'

const filmIn = ({ tracks }: Composition) => inTimeOrder(tracks.find(isMainTrack)?.clips ?? [])
const filmOf = (compositions: readonly Composition[], id: string) =>
  compositions.filter((composition) => composition.id === id).flatMap(filmIn)

interface Run {
  id: string
  place: number
  before?: Run
}

/** What keeps its place when as few as possible have moved. */
function steadyIn(list: readonly string[], other: readonly string[]): ReadonlySet<string> {
  const places = new Map(other.map((id, at) => [id, at]))
  /** For each length, what ends the run that goes on best. */
  const runs: Run[] = []
  for (const id of list) {
    const place = places.get(id)
    if (place === undefined) continue
    const length = runs.findLastIndex((run) => run.place < place) + 1
    runs[length] = { id, place, before: runs[length - 1] }
  }
  const steady = new Set<string>()
  for (let run = runs.at(-1); run; run = run.before) steady.add(run.id)
  return steady
}

/** How the clips of a film, or its tracks, followed one another in the past, with what somebody else has done to the present one. */
function orderOf(before: readonly string[], now: readonly string[]) {
  const [former, present, steady] = [new Set(before), new Set(now), steadyIn(now, before)]
  const gone = before.filter((id) => !present.has(id))
  /** What was cut or joined stands where it was. */
  const pieces = new Map<string, string[]>()
  const moved = new Set<string>()
  for (const id of now) {
    if (steady.has(id)) continue
    const whole = former.has(id) ? undefined : gone.find((other) => areOfOneClip(id, other))
    if (whole) getOrMake(pieces, whole, () => []).push(id)
    else moved.add(id)
  }
  const last = now.findLastIndex((id) => !moved.has(id))

  /** What has moved follows the same clip as now, but none that the own steps since have moved; what came to the end is there. */
  function ordered(past: readonly string[]): readonly string[] {
    const [kept, steady] = [steadyIn(past, before), steadyIn(before, past)]
    const own = new Set(past.filter((id) => former.has(id) && !kept.has(id) && !steady.has(id)))
    const order = past.flatMap((id) => (moved.has(id) ? [] : (pieces.get(id) ?? [id])))
    for (const [index, id] of now.entries()) {
      if (!moved.has(id)) continue
      let place = index > last ? order.length - 1 : -1
      for (let at = index - 1; at >= 0 && place < 0; at--)
        if (!own.has(now[at]!))
          place = order.findLastIndex((other) => other === now[at] || areOfOneClip(other, now[at]!))
      order.splice(place + 1, 0, id)
    }
    return order
  }

  let latest: { past: readonly string[]; places: ReadonlyMap<string, number> } | undefined
  return (past: readonly string[]): ReadonlyMap<string, number> => {
    // Most steps leave the order as it was.
    if (latest?.past.length !== past.length || latest.past.some((id, at) => id !== past[at]))
      latest = { past, places: new Map(ordered(past).map((id, at) => [id, at])) }
    return latest.places
  }
}

/** Puts the films of the past, or what else lies in compositions, in order, with what somebody else has done to the present ones. */
export function orderOfPast(
  before: readonly Composition[],
  now: readonly Composition[],
  itemsIn: (composition: Composition) => readonly { id: string }[] = filmIn,
) {
  const idsOf = (compositions: readonly Composition[], id: string) =>
    compositions.flatMap((one) => (one.id === id ? itemsIn(one).map((item) => item.id) : []))
  const orders = new Map(now.map(({ id }) => [id, orderOf(idsOf(before, id), idsOf(now, id))]))
  return (past: readonly Composition[]) =>
    <Item extends { id: string }>(items: readonly Item[], id: string) => {
      const places = orders.get(id)?.(idsOf(past, id))
      const placeOf = ({ id }: Item) =>
        places?.get(id) ?? [...(places ?? [])].find(([other]) => areOfOneClip(other, id))?.[1] ?? 0
      const at = new Map(items.map((item) => [item, placeOf(item)]))
      return items.toSorted((a, b) => at.get(a)! - at.get(b)!)
    }
}

const isGap = (seconds: number) => seconds > 1e-6
const gapsIn = (film: readonly TimelineClip[]) =>
  film.reduce((rest, { duration }) => rest - duration, Math.max(0, ...film.map(clipEnd)))

/** The versions of a film that tell where it had gaps in the past, with those that somebody else has opened since. */
export function gapsOfPast(before: readonly Composition[], now: readonly Composition[]) {
  const known = new Map(before.map(({ id }) => [id, gapsIn(filmOf(before, id))]))
  const opened = new Set<string>()
  /** Deleted, and their places kept. */
  const holes = new Set<string>()
  for (const { id } of now) {
    const [former, film] = [filmOf(before, id), filmOf(now, id)]
    if (!isGap(gapsIn(film) - (known.get(id) ?? 0))) continue
    opened.add(id)
    const left = new Map(film.map((clip, at) => [clip.id, clip.start - (at ? clipEnd(film[at - 1]!) : 0)]))
    for (const [at, clip] of former.entries()) {
      const next = former.slice(at).find((other) => left.has(other.id))
      if (next && !left.has(clip.id) && isGap(left.get(next.id)!)) holes.add(clip.id)
    }
  }
  return (past: readonly Composition[]) => {
    // Gaps that own steps have opened or closed since say nothing about the past.
    const isTold = ({ id }: Composition) =>
      opened.has(id) || !isGap(Math.abs(gapsIn(filmOf(past, id)) - (known.get(id) ?? 0)))
    return [
      { compositions: past.map((one) => withEachClip(one, (clip) => (holes.has(clip.id) ? [] : clip))) },
      { compositions: now.filter(isTold) },
    ]
  }
}
