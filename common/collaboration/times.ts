import { volumesAlong, wayTo } from '@/common/editing'
import {
  type Composition,
  clipEnd,
  clipsById,
  isMainTrack,
  type Marker,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { type Change, changeBetween, changed, mapParts } from './changes'

export const byId = <Item extends { id: string }>(items: readonly Item[] = []) =>
  new Map(items.map((item) => [item.id, item]))

/** Where what lies at a time over a picture of the film, or behind it, goes with another version of that. */
export function timeOver(picture: TimelineClip, now: TimelineClip, time: number): number {
  const behind = Math.max(0, time - clipEnd(picture))
  return Math.max(now.start, wayTo(picture, now)(time - behind)) + behind
}

function timeIn(other: Composition, time: number, { tracks }: Composition): number {
  const film = tracks.find(isMainTrack)?.clips ?? []
  const under = film.find((clip) => clip.start <= time + 1e-6 && time < clipEnd(clip) - 1e-6)
  const same = under && clipsById(other.tracks).get(under.id)
  return same ? timeOver(under, same, time) : time
}

const isSameCurve = (one: TimelineTrack | undefined, other: TimelineTrack) =>
  changeBetween(one?.automationKeyframes, other.automationKeyframes) === null

/** The drawn volumes of a track as they go with its clips from one version of a composition to another. */
function curvesBetween(from: Composition, to: Composition): TimelineTrack[] {
  const drawn = byId(from.tracks)
  const tracks = to.tracks.map((track) => ({
    ...track,
    automationKeyframes: (drawn.get(track.id) ?? track).automationKeyframes,
  }))
  return volumesAlong(from, { tracks }).tracks
}

/**
 * The drawn volumes that somebody else has moved along with the film lie beside the clips of the past there, too. `before`
 * and `after` are what the other has seen.
 */
export function curvesOfPast(before: readonly Composition[], after: readonly Composition[]) {
  const [were, are] = [byId(before), byId(after)]
  return (past: readonly Composition[], next: readonly Composition[]): Composition[] => {
    const then = byId(past)
    return next.map((composition) => {
      const [was, is, old] = [were, are, then].map((all) => all.get(composition.id))
      if (!was || !is || !old) return composition
      const along = byId(curvesBetween(was, is))
      const ofPast = byId(curvesBetween(old, composition))
      const tracks = composition.tracks.map((track) => {
        const now = is.tracks.find(({ id }) => id === track.id)
        // What the other has drawn anew counts as it is.
        const isOnlyMoved = now && isSameCurve(along.get(track.id), now)
        const curves = isOnlyMoved ? ofPast.get(track.id)?.automationKeyframes : track.automationKeyframes
        return curves === track.automationKeyframes ? track : { ...track, automationKeyframes: curves }
      })
      return { ...composition, tracks }
    })
  }
}

/**
 * The same for an own edit of a composition that others have changed since: `edit` is as it was made on `then`, `placed`
 * has its clips where they go in `now`.
 */
export function timesInPlace(
  edit: Change,
  placed: Change,
  then: Composition,
  now: Composition,
): Change | null {
  const [wasAt, isAt] = [then, now].map(({ markers }) => byId(markers))
  const marked = mapParts(placed, ['markers', '*'], (change, id) => {
    if ('to' in change) {
      const marker = change.to as Marker
      return { to: { ...marker, time: timeIn(now, marker.time, then) } }
    }
    const [time, was, is] = [change.inside?.time?.to, wasAt!.get(id)?.time, isAt!.get(id)?.time]
    if (typeof time !== 'number' || was === undefined || is === undefined) return change
    return { ...change, inside: { ...change.inside, time: { to: time + is - was } } }
  })
  if (!marked) return marked
  const curves = byId(curvesBetween(changed(then, edit), changed(now, marked)))
  return mapParts(marked, ['tracks', '*'], (change, id) => {
    const drawn = change.inside?.automationKeyframes && curves.get(id)?.automationKeyframes
    return drawn ? { ...change, inside: { ...change.inside, automationKeyframes: { to: drawn } } } : change
  })
}
