import { isRecord } from '@/common/basics'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { COMPOSITION, flatten, isEqual, nestedIn, type Timeline } from './flatten'

type PlacedClip = TimelineClip & { onTrack: string }

const TRACK = 'track#'
const CLIP = 'clip#'

const overlap = (a: TimelineClip, b: TimelineClip) =>
  a.start < b.start + b.duration && b.start < a.start + a.duration

function setTrack(timeline: Timeline, id: string, value: Omit<TimelineTrack, 'clips'>, order: string[]) {
  const at = timeline.tracks.findIndex((track) => String(track.id) === id)
  const { clips } = timeline.tracks[at] ?? { clips: [] }
  if (at >= 0) timeline.tracks[at] = { ...value, clips }
  else timeline.tracks.splice(Math.min(order.indexOf(id), timeline.tracks.length), 0, { ...value, clips })
}

function setClip(timeline: Timeline, id: string, value: PlacedClip | undefined) {
  for (const track of timeline.tracks) track.clips = track.clips.filter((clip) => String(clip.id) !== id)
  if (!value) return
  const { onTrack, ...clip } = value
  const track = timeline.tracks.find((candidate) => candidate.id === onTrack)
  track?.clips.push(clip)
  track?.clips.sort((a, b) => (a.start || 0) - (b.start || 0))
}

function setComposition(timeline: Timeline, id: string, value: Timeline | undefined) {
  const nested = nestedIn(timeline)
  const at = nested.findIndex((composition) => String(composition.id) === id)
  const compositions = nested.toSpliced(
    at < 0 ? nested.length : at,
    at < 0 ? 0 : 1,
    ...(value ? [value] : []),
  )
  timeline.editorExtensions = { ...(timeline.editorExtensions as object | undefined), compositions }
}

function setField(timeline: Timeline, key: string, value: unknown) {
  const [, field, kind, name] = /^([^#.]+)([#.])([\s\S]*)$/.exec(key) ?? [undefined, key]
  if (kind === '#') {
    const list = Array.isArray(timeline[field!]) ? (timeline[field!] as { id: unknown }[]) : []
    const rest = list.filter((entry) => String(entry?.id) !== name)
    timeline[field!] = value === undefined ? rest : [...rest, value]
  } else if (kind === '.') {
    const record = isRecord(timeline[field!]) ? { ...(timeline[field!] as Record<string, unknown>) } : {}
    if (value === undefined) delete record[name!]
    else record[name!] = value
    timeline[field!] = record
  } else if (value === undefined) delete timeline[field!]
  else timeline[field!] = value
}

/** Media that a turn brought go when nothing uses them any more; those that it removed come back, as all that clips play. */
function mediaAfter({ before, after, current }: TurnStates, timeline: Timeline) {
  const ids = (media: Timeline['media']) => new Set((media ?? []).map(({ id }) => id))
  const [old, then] = [ids(before.media), ids(after.media)]
  const clips = JSON.stringify([timeline.tracks, nestedIn(timeline)])
  const isWanted = ({ id }: { id: string }) => !then.has(id) || clips.includes(JSON.stringify(id))
  const kept = current.media.filter((item) => old.has(item.id) || isWanted(item))
  const here = ids(kept)
  return [...kept, ...(before.media ?? []).filter((item) => !here.has(item.id) && isWanted(item))]
}

/** Whether a clip that comes back finds its place taken by something that came later. */
function isPlaceTaken(timeline: Timeline, before: Timeline, value: PlacedClip): boolean {
  const track = timeline.tracks.find(({ id }) => id === value.onTrack)
  if (!track) return true
  const formerly = before.tracks.find(({ id }) => id === value.onTrack)?.clips ?? []
  return track.clips.some((other) => {
    if (other.id === value.id || !overlap(other, value)) return false
    const then = formerly.find(({ id }) => id === other.id)
    return !then || !overlap(then, value)
  })
}

/** The tracks as they stood before a turn that has moved them, unless somebody has moved them since. */
function inFormerOrder({ before, after, current }: TurnStates, tracks: readonly TimelineTrack[]) {
  const orderIn = (timeline: Timeline) =>
    timeline.tracks
      .map(({ id }) => id)
      .filter((id) =>
        [before, after, current].every((state) => state.tracks.some((track) => track.id === id)),
      )
  const isMoved = !isEqual(orderIn(before), orderIn(after)) && isEqual(orderIn(after), orderIn(current))
  if (!isMoved) return [...tracks]
  const former = before.tracks.flatMap(({ id }) => tracks.find((track) => track.id === id) ?? [])
  const places = new Set(former)
  return tracks.map((track) => (places.has(track) ? former.shift()! : track))
}

interface TurnStates {
  /** The project before the turn, right after it, and now. */
  before: Timeline
  after: Timeline
  current: Timeline
}

interface Reversal {
  timeline: Timeline
  /** What later work changed again: with any of it the turn can't be taken back alone. */
  dependent: string[]
}

const NOTHING: ReadonlySet<string> = new Set()

/** Takes back what a turn changed, piece by piece, without looking at what moved from one composition to another. */
function reverse(states: TurnStates, kept = NOTHING): Reversal {
  const { before, after, current } = states
  const [was, then, now] = [flatten(before), flatten(after), flatten(current)]
  const changed = [...new Set([...was.keys(), ...then.keys()])].filter(
    (key) => !kept.has(key) && !isEqual(was.get(key), then.get(key)) && !isEqual(now.get(key), was.get(key)),
  )
  // A track that the turn made and that now holds other work stays with it.
  const isOwnTrack = (key: string) => key.startsWith(TRACK) && !was.has(key)
  const dependent = new Set(
    changed.filter((key) => !isOwnTrack(key) && !isEqual(now.get(key), then.get(key))),
  )
  for (const key of changed.filter((changedKey) => changedKey.startsWith(COMPOSITION))) {
    const [old, made, here] = [was, then, now].map((values) => values.get(key) as Timeline | undefined)
    if (!old || !made || !here) continue
    const reversal = reverse({ before: old, after: made, current: here })
    was.set(key, reversal.timeline)
    if (reversal.dependent.length === 0) dependent.delete(key)
  }
  const timeline: Timeline = {
    ...current,
    tracks: current.tracks.map((track) => ({ ...track, clips: [...track.clips] })),
  }
  const order = before.tracks.map(({ id }) => String(id))
  const isTrack = (key: string) => key.startsWith(TRACK)
  for (const key of [...changed.filter(isTrack), ...changed.filter((key) => !isTrack(key))]) {
    const value = was.get(key)
    if (isTrack(key)) {
      if (value) setTrack(timeline, key.slice(TRACK.length), value as TimelineTrack, order)
    } else if (key.startsWith(CLIP))
      setClip(timeline, key.slice(CLIP.length), value as PlacedClip | undefined)
    else if (key.startsWith(COMPOSITION))
      setComposition(timeline, key.slice(COMPOSITION.length), value as Timeline | undefined)
    else setField(timeline, key, value)
  }
  const own = new Set(changed.filter(isOwnTrack).map((key) => key.slice(TRACK.length)))
  const left = timeline.tracks.filter(({ id, clips }) => !own.has(String(id)) || clips.length > 0)
  timeline.tracks = inFormerOrder(states, left)
  if (current.media) timeline.media = mediaAfter(states, timeline)
  // It grows with the clips whoever adds them, so nothing depends on it.
  if (current.projectDuration !== undefined && isEqual(current.projectDuration, after.projectDuration))
    timeline.projectDuration = Math.max(Number(before.projectDuration) || 0, timelineEnd(timeline.tracks))
  for (const key of changed)
    if (key.startsWith(CLIP) && was.has(key) && !dependent.has(key))
      if (isPlaceTaken(timeline, before, was.get(key) as PlacedClip)) dependent.add(key)
  return { timeline, dependent: [...dependent] }
}

interface Shown {
  /** The clips of a film and of the compositions in it, each with the timelines in which it lies. */
  shown: Map<string, Timeline[]>
  /** The compositions that they show, with the clips that show each. */
  holders: Map<string, string[]>
  /** Those whose composition is gone, with its name. */
  empty: Map<string, string>
}

export function shownIn(film: Timeline): Shown {
  const nested = new Map(nestedIn(film).map((composition) => [String(composition.id), composition]))
  const shown = new Map<string, Timeline[]>()
  const holders = new Map<string, string[]>()
  const empty = new Map<string, string>()
  function look(timeline: Timeline) {
    for (const { id, compositionId } of clipsOf(timeline)) {
      shown.set(id, [...(shown.get(id) ?? []), timeline])
      if (!compositionId) continue
      const inner = nested.get(compositionId)
      const others = holders.get(compositionId)
      holders.set(compositionId, [...(others ?? []), id])
      if (!inner) empty.set(id, compositionId)
      else if (!others) look(inner)
    }
  }
  look(film)
  return { shown, holders, empty }
}

const clipsOf = ({ tracks }: Timeline) => (tracks ?? []).flatMap(({ clips }) => clips ?? [])

interface TurnReversal extends Reversal {
  /** What has to stay for all others' clips to be seen, and once. */
  needed: string[]
}

/** Takes back what one turn changed, but for what is `kept`, and leaves all later work. */
export function reverseTurn(states: TurnStates, kept = NOTHING): TurnReversal {
  const { timeline, dependent } = reverse(states, kept)
  const { before, after, current } = states
  const old = new Set([before, ...nestedIn(before)].flatMap(clipsOf).map(({ id }) => id))
  const [was, then, now, left] = [shownIn(before), shownIn(after), shownIn(current), shownIn(timeline)]
  // Somebody may have moved clips of the turn into a composition or out of it, or show one that goes with it.
  const isLeft = (id: string) => then.shown.has(id) && !old.has(id)
  const isEmptied = (id: string) => left.empty.has(id) && !now.empty.has(id)
  const isTwice = (id: string) => left.shown.get(id)!.length > Math.max(1, now.shown.get(id)?.length ?? 0)
  // What the turn has removed from a composition doesn't come back by itself once that was dissolved.
  const isDissolved = ({ id }: Timeline) =>
    [...left.shown].some(
      ([clipId, [place]]) => place!.id !== id && then.shown.get(clipId)?.some((former) => former.id === id),
    )
  const isLost = (id: string) =>
    !then.shown.has(id) && !left.shown.has(id) && was.shown.get(id)!.some(isDissolved)
  const ids = [...left.shown.keys()]
  const more = [
    ...ids.filter((id) => isLeft(id) || isEmptied(id) || isTwice(id)),
    ...[...was.shown.keys()].filter(isLost),
  ].map((id) => CLIP + id)

  const needed = new Set(ids.filter(isEmptied).map((id) => COMPOSITION + left.empty.get(id)))
  /** Leaves a clip in its place as it is, and so whatever shows that. */
  function keepIn(place: Timeline, id: string, film: Shown) {
    needed.add(CLIP + id)
    const key = COMPOSITION + place.id
    if (needed.has(key)) return
    for (const holder of film.holders.get(String(place.id)) ?? []) {
      needed.add(key)
      for (const outer of film.shown.get(holder)!) keepIn(outer, holder, film)
    }
  }
  for (const id of ids.filter(isTwice))
    for (const place of left.shown.get(id)!)
      if (!now.shown.get(id)?.some((known) => known.id === place.id)) keepIn(place, id, left)
  for (const [id, places] of now.shown)
    if (!left.shown.has(id) && (was.shown.has(id) || !then.shown.has(id)))
      for (const place of places) keepIn(place, id, now)
  return { timeline, dependent: [...new Set([...dependent, ...more])], needed: [...needed] }
}

/** Takes back what nobody else has worked on since. */
export function reverseUntouched(states: TurnStates): Timeline {
  const was = flatten(states.before)
  const kept = new Set<string>()
  for (;;) {
    const { timeline, dependent, needed } = reverseTurn(states, kept)
    const more = [...needed, ...dependent.filter((key) => was.has(key))].filter((key) => !kept.has(key))
    if (more.length === 0) return timeline
    for (const key of more) kept.add(key)
  }
}
