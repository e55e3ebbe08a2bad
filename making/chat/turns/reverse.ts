import { getOrMake, isRecord } from '@/common/basics'
import { linkedAudioClipFor } from '@/common/editing'
import {
  clipEnd,
  isMainTrack,
  isOfClip,
  isPieceOf,
  isSameTime,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { builtOn, withoutOrphans } from './builtOn'
import { isWorkedOn, type PlacedClip, takeBackClip } from './clips'
import { COMPOSITION, clipsOf, flatten, isEqual, nestedIn, type Timeline } from './flatten'
import { laidInTurn } from './mainTrack'
import { inFormerOrder } from './order'
import { withPictures } from './overlays'
import { type Then, takeBack } from './values'

const TRACK = 'track#'
const CLIP = 'clip#'

const overlap = (a: TimelineClip, b: TimelineClip) =>
  a.start + SAME_TIME_S < clipEnd(b) && b.start + SAME_TIME_S < clipEnd(a)

function setTrack(timeline: Timeline, id: string, value: Omit<TimelineTrack, 'clips'>, order: string[]) {
  const at = timeline.tracks.findIndex((track) => String(track.id) === id)
  const { clips } = timeline.tracks[at] ?? { clips: [] }
  if (at >= 0) timeline.tracks[at] = { ...value, clips }
  else timeline.tracks.splice(Math.min(order.indexOf(id), timeline.tracks.length), 0, { ...value, clips })
}

/** Answers whether its track is still there. */
function setClip(tracks: TimelineTrack[], id: string, value: PlacedClip | undefined): boolean {
  for (const track of tracks) track.clips = track.clips.filter((clip) => String(clip.id) !== id)
  if (!value) return true
  const { onTrack, ...clip } = value
  const track = tracks.find((candidate) => candidate.id === onTrack)
  track?.clips.push(clip)
  track?.clips.sort((a, b) => (a.start || 0) - (b.start || 0))
  return track !== undefined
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

const idsOf = ({ media }: Timeline) => new Set((media ?? []).map(({ id }) => id))

/** Media that a turn brought go when nothing uses them any more; those that it removed come back, as all that clips play. */
function mediaAfter({ before, after, current }: TurnStates, timeline: Timeline) {
  const [old, then, here] = [idsOf(before), idsOf(after), idsOf(current)]
  const clips = JSON.stringify([timeline.tracks, nestedIn(timeline)])
  const isWanted = ({ id }: { id: string }) => !then.has(id) || clips.includes(JSON.stringify(id))
  const gone = (before.media ?? []).filter(({ id }) => !here.has(id))
  return [...current.media.filter((item) => old.has(item.id) || isWanted(item)), ...gone.filter(isWanted)]
}

/** What lies on the same track as a clip at the same time. */
function clipsOnto({ tracks }: Timeline, clipId: string): string[] {
  const clips = tracks.map((track) => track.clips).find((row) => row.some(({ id }) => id === clipId)) ?? []
  const clip = clips.find(({ id }) => id === clipId)
  return clips.flatMap((other) => (clip && other !== clip && overlap(other, clip) ? other.id : []))
}

interface TurnStates {
  /** The project before the turn, right after it, and now. */
  before: Timeline
  after: Timeline
  current: Timeline
}

export interface Reversal {
  timeline: Timeline
  /** What hangs on the turn by now: with any of it the turn can't be taken back alone. */
  dependent: string[]
  /** Where somebody has changed the same since: that goes along. */
  lost: string[]
}

const withOwnClips = (timeline: Timeline): Timeline => ({
  ...timeline,
  tracks: timeline.tracks.map((track) => ({ ...track, clips: [...track.clips] })),
})

const nameOf = (key: string) => key.slice(key.indexOf('#') + 1)
const NOTHING: ReadonlySet<string> = new Set()
const isOf = (kind: string) => (key: string) => key.startsWith(kind)
const [isTrack, isClip, isComposition] = [isOf(TRACK), isOf(CLIP), isOf(COMPOSITION)]

/** Takes back what a turn changed, value by value, without looking at what moved from one composition to another. */
function reverse(states: TurnStates, kept = NOTHING): Reversal {
  const { before, after, current } = states
  const [was, then, now] = [flatten(before), flatten(after), flatten(current)]
  // Sounds that somebody has taken out of their pictures since were part of these.
  for (const { id: onTrack, clips } of current.tracks)
    for (const { id, linkedVideoClipId } of clips) {
      if (!linkedVideoClipId || then.has(CLIP + id)) continue
      const [old, made] = [was, then].map((film) => {
        const picture = film.get(CLIP + linkedVideoClipId) as PlacedClip | undefined
        return picture && { ...linkedAudioClipFor(picture), onTrack }
      })
      if (!old || !made || then.has(CLIP + made.id) || !isOfClip(id, made.id)) continue
      was.set(CLIP + made.id, old)
      then.set(CLIP + made.id, made)
    }
  const isNew = ({ id }: Timeline) => ![was, then].some((film) => film.has(COMPOSITION + id))
  const scenes = nestedIn(current).filter(isNew).map(withOwnClips)
  const everywhere = new Map([...scenes.flatMap((scene) => [...flatten(scene)]), ...now])
  /** What somebody has put into a new composition since is changed there; what the turn made lies in the film. */
  const partsOf = (key: string) => partsIn(was.has(key) && then.has(key) ? everywhere : now, nameOf(key))
  /** Of what was removed since there is nothing to take back. */
  const isBack = (key: string) =>
    now.has(key)
      ? isEqual(now.get(key), was.get(key))
      : (then.has(key) || !was.has(key)) && !(isClip(key) && partsOf(key).length > 0)
  const changed = [...new Set([...was.keys(), ...then.keys()])].filter(
    (key) => !kept.has(key) && !isEqual(was.get(key), then.get(key)) && !isBack(key),
  )
  const dependent = new Set<string>()
  const lost = new Set<string>()
  const timeline = withOwnClips(current)
  for (const scene of scenes) setComposition(timeline, String(scene.id), scene)
  const order = before.tracks.map(({ id }) => String(id))
  const valuesOf = <Value>(key: string) =>
    ({ old: was.get(key), made: then.get(key), here: now.get(key) }) as Then<Value | undefined>

  for (const key of changed.filter(isTrack)) {
    const { old, made, here } = valuesOf<TimelineTrack>(key)
    // A track that the turn made and that now holds other work stays with it.
    if (!old) continue
    const left = here ? takeBack({ old, made, here }, () => lost.add(key)) : old
    setTrack(timeline, nameOf(key), left as TimelineTrack, order)
  }

  const tracks = [timeline, ...scenes].flatMap((place) => place.tracks)
  for (const key of changed.filter(isClip)) {
    const { old, made, here } = valuesOf<PlacedClip>(key)
    const lose = () => lost.add(key)
    const parts = partsOf(key)
    if (!made && (here || !setClip(tracks, nameOf(key), old))) dependent.add(key)
    if (made && !old && parts.some((part) => isWorkedOn(made, part))) lose()
    for (const [at, part] of made ? parts.entries() : []) {
      const ends = { isFirst: at === 0, isLast: at === parts.length - 1 }
      const left = old && takeBackClip({ old, made: made!, here: part }, lose, ends)
      // A new composition has its own times, and is as long as what was put into it.
      const isInScene = left !== undefined && !now.has(CLIP + part.id)
      if (isInScene && !isSameTime(left.duration, part.duration)) dependent.add(key)
      if (!setClip(tracks, part.id, isInScene ? { ...left, start: part.start } : left)) dependent.add(key)
    }
  }

  for (const key of changed.filter(isComposition)) {
    const { old, made, here } = valuesOf<Timeline>(key)
    const reversal = old && made && here && reverse({ before: old, after: made, current: here })
    if (reversal ? reversal.dependent.length > 0 : !isEqual(made, here)) dependent.add(key)
    if (reversal?.lost.length) lost.add(key)
    setComposition(timeline, nameOf(key), reversal ? reversal.timeline : old)
  }
  for (const key of changed.filter((one) => ![isTrack, isClip, isComposition].some((is) => is(one)))) {
    const { old, made, here } = valuesOf<{ time?: number }>(key)
    // Markers go along with their pictures.
    const moved = !old && made?.time !== undefined ? { ...made, time: here?.time } : made
    const left = takeBack({ old, made: moved, here }, () => lost.add(key))
    setField(timeline, key, left)
  }

  const own = new Set(changed.filter((key) => isTrack(key) && !was.has(key)).map(nameOf))
  const left = timeline.tracks.filter(({ id, clips }) => !own.has(String(id)) || clips.length > 0)
  timeline.tracks = inFormerOrder(
    { before: before.tracks, after: after.tracks, current: current.tracks },
    left,
  ).map((track) => laid(track, states))
  timeline.tracks = withPictures(timeline.tracks, states)
  if (current.media) timeline.media = mediaAfter(states, timeline)
  // What the turn has only brought, and what plays by now, doesn't go alone.
  if (isEqual([...was], [...then]))
    for (const id of idsOf(timeline)) if (idsOf(after).has(id) && !idsOf(before).has(id)) dependent.add(id)
  // It grows with the clips whoever adds them, so nothing depends on it.
  if (current.projectDuration !== undefined && isEqual(current.projectDuration, after.projectDuration))
    timeline.projectDuration = Math.max(Number(before.projectDuration) || 0, timelineEnd(timeline.tracks))
  for (const key of changed)
    if (isClip(key)) {
      const isKnown = (id: string) =>
        [before, current].some((film) => clipsOnto(film, nameOf(key)).includes(id))
      if (!clipsOnto(timeline, nameOf(key)).every(isKnown)) dependent.add(key)
    }
  for (const id of builtOn(states, timeline)) dependent.add(CLIP + id)
  return { timeline, dependent: [...dependent], lost: [...lost] }
}

/** A clip, or what is left of it since somebody has cut it, from left to right. */
function partsIn(now: Map<string, unknown>, id: string): PlacedClip[] {
  const whole = now.get(CLIP + id)
  const parts = whole ? [whole] : [...now].flatMap(([key, clip]) => (isPieceOf(key, CLIP + id) ? [clip] : []))
  return (parts as PlacedClip[]).sort((a, b) => a.start - b.start)
}

function laid(track: TimelineTrack, { before, after, current }: TurnStates): TimelineTrack {
  const [was, then, now] = [before, after, current].map(
    ({ tracks }) => tracks.find(({ id }) => id === track.id)?.clips ?? [],
  ) as [TimelineClip[], TimelineClip[], TimelineClip[]]
  if (!isMainTrack(track) || isEqual(was, then)) return track
  return { ...track, clips: laidInTurn({ before: was, after: then, current: now }, track.clips) }
}

/** The clips of a film and of the compositions in it, each with the timelines in which it lies. */
export function shownIn(film: Timeline) {
  const nested = new Map(nestedIn(film).map((composition) => [String(composition.id), composition]))
  const shown = new Map<string, Timeline[]>()
  // The compositions that they show, with the clips that show each.
  const holders = new Map<string, string[]>()
  // Those whose composition is gone, with its name.
  const empty = new Map<string, string>()
  function look(timeline: Timeline) {
    for (const { id, compositionId } of clipsOf(timeline)) {
      getOrMake(shown, id, () => []).push(timeline)
      if (!compositionId) continue
      const inner = nested.get(compositionId)
      const isFirst = getOrMake(holders, compositionId, () => []).push(id) === 1
      if (!inner) empty.set(id, compositionId)
      else if (isFirst) look(inner)
    }
  }
  look(film)
  return { shown, holders, empty }
}

export interface TurnReversal extends Reversal {
  /** What has to stay for all others' clips to be seen, and once. */
  needed: string[]
}

/** Takes back what one turn changed, but for what is `kept`, and leaves all later work. */
export function reverseTurn(states: TurnStates, kept = NOTHING): TurnReversal {
  const { timeline, dependent, lost } = reverse(states, kept)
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
  function keepIn(place: Timeline, id: string, film: typeof left) {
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
  return { timeline, dependent: [...new Set([...dependent, ...more])], lost, needed: [...needed] }
}

/** Takes back what nobody else has worked on since. */
export function reverseUntouched(states: TurnStates): Timeline {
  const was = flatten(states.before)
  const kept = new Set<string>()
  for (;;) {
    const { timeline, dependent, lost, needed } = reverseTurn(states, kept)
    const more = [...needed, ...[...dependent, ...lost].filter((key) => was.has(key))].filter(
      (key) => !kept.has(key),
    )
    if (more.length === 0) return timeline
    for (const key of more) kept.add(key)
  }
}

/** Takes a turn back together with what lay over its pictures. */
export function undoTurn(states: TurnStates): Reversal {
  const { timeline, dependent, lost } = reverseTurn(states)
  const rest = withoutOrphans(states, timeline)
  return { timeline: rest.timeline, dependent, lost: [...lost, ...rest.gone.map((id) => CLIP + id)] }
}
