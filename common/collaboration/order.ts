import {
  areOfOneClip,
  type Composition,
  clipEnd,
  inTimeOrder,
  isMainTrack,
  type TimelineClip,
} from '@/common/project'

const filmOf = (compositions: readonly Composition[], id: string) =>
  inTimeOrder(
    compositions.find((composition) => composition.id === id)?.tracks.find(isMainTrack)?.clips ?? [],
  )

const idsOf = (compositions: readonly Composition[], id: string) =>
  filmOf(compositions, id).map((clip) => clip.id)

/** How many ids of a list, up to each of them, can follow one another as in the other list. */
function runsOf(list: readonly string[], other: readonly string[]): ReadonlyMap<string, number> {
  const places = new Map(other.map((id, at) => [id, at]))
  const ends: number[] = []
  const runs = new Map<string, number>()
  for (const id of list) {
    const at = places.get(id)
    if (at === undefined) continue
    const run = ends.findLastIndex((end) => end < at) + 1
    ends[run] = at
    runs.set(id, run + 1)
  }
  return runs
}

/** What keeps its place when as few as possible have moved; one of two that changed places. */
function steadyIn(list: readonly string[], other: readonly string[]): ReadonlySet<string> {
  const runs = runsOf(list, other)
  const places = new Map(other.map((id, at) => [id, at]))
  const steady = new Set<string>()
  let run = Math.max(0, ...runs.values())
  let end = other.length
  for (const id of list.toReversed()) {
    if (runs.get(id) !== run || places.get(id)! >= end) continue
    steady.add(id)
    end = places.get(id)!
    run--
  }
  return steady
}

/** Likewise, with both of two that changed places. */
function maybeSteadyIn(list: readonly string[], other: readonly string[]): ReadonlySet<string> {
  const [before, behind] = [runsOf(list, other), runsOf(list.toReversed(), other.toReversed())]
  const most = Math.max(0, ...before.values())
  return new Set([...before.keys()].filter((id) => before.get(id)! + behind.get(id)! > most))
}

/** How the clips of a film followed one another in the past, with what somebody else has done to the present one. */
function orderOf(before: readonly string[], now: readonly string[]) {
  const [former, present] = [new Set(before), new Set(now)]
  const gone = before.filter((id) => !present.has(id))
  const steady = steadyIn(now, before)
  /** What was cut or joined stands where it was. */
  const wholes = new Map<string, string>()
  const pieces = new Map<string, string[]>()
  const moved = new Set<string>()
  for (const id of now) {
    if (steady.has(id)) continue
    const whole = former.has(id) ? undefined : gone.find((other) => areOfOneClip(id, other))
    if (!whole) moved.add(id)
    else {
      wholes.set(id, whole)
      pieces.set(whole, [...(pieces.get(whole) ?? []), id])
    }
  }
  const last = now.findLastIndex((id) => !moved.has(id))
  const known = new Map<string, readonly string[]>()
  /** What has been cut or joined since goes by other names now; what is gone has none. */
  const namesOf = (id: string) => {
    const names = known.get(id) ?? (former.has(id) ? [id] : before.filter((other) => areOfOneClip(other, id)))
    known.set(id, names)
    return names
  }

  function withMoved(past: readonly string[]): readonly string[] {
    const thenOf = new Map(past.flatMap((id) => namesOf(id).map((name) => [name, id])))
    const anchors = maybeSteadyIn(
      before.map((id) => thenOf.get(id) ?? id),
      past,
    )
    const order = past.filter((id) => !moved.has(id))
    let anchor: string | undefined
    for (const [index, id] of now.entries()) {
      if (!moved.has(id)) {
        const then = thenOf.get(wholes.get(id) ?? id)
        if (then && anchors.has(then)) anchor = then
        continue
      }
      const from = anchor === undefined ? 0 : order.indexOf(anchor) + 1
      // What is gone stays with what it followed.
      const next = order.findIndex(
        (other, at) => at >= from && (moved.has(other) || namesOf(other).length > 0),
      )
      order.splice(index > last || next < 0 ? order.length : next, 0, id)
      anchor = id
    }
    return order
  }

  let latest: { past: readonly string[]; places: ReadonlyMap<string, number> } | undefined
  return (past: readonly string[]): ReadonlyMap<string, number> => {
    // Most steps leave the order as it was.
    if (latest?.past.length === past.length && latest.past.every((id, at) => id === past[at]))
      return latest.places
    const order = (moved.size > 0 ? withMoved(past) : past).flatMap((id) => pieces.get(id) ?? [id])
    latest = { past, places: new Map(order.map((id, at) => [id, at])) }
    return latest.places
  }
}

/** Puts the films of the past in order, with what somebody else has done to the present ones. */
export function orderOfPast(before: readonly Composition[], now: readonly Composition[]) {
  const orders = new Map(now.map(({ id }) => [id, orderOf(idsOf(before, id), idsOf(now, id))]))
  return (past: readonly Composition[]) => (film: readonly TimelineClip[], id: string) => {
    const places = orders.get(id)?.(idsOf(past, id))
    return film.toSorted((a, b) => (places?.get(a.id) ?? 0) - (places?.get(b.id) ?? 0))
  }
}

const isGap = (seconds: number) => seconds > 1e-6
const gapsIn = (film: readonly TimelineClip[]) =>
  film.reduce((rest, { duration }) => rest - duration, Math.max(0, ...film.map(clipEnd)))

const without = (compositions: readonly Composition[], ids: ReadonlySet<string>) =>
  compositions.map((composition) => ({
    ...composition,
    tracks: composition.tracks.map((track) => ({
      ...track,
      clips: track.clips.filter(({ id }) => !ids.has(id)),
    })),
  }))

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
      { compositions: holes.size > 0 ? without(past, holes) : [...past] },
      { compositions: now.filter(isTold) },
    ]
  }
}
