import { byId, mapValues } from '@/common/basics'
import { volumeLeader, volumesAlong, wayTo } from '@/common/editing'
import {
  areOfOneClip,
  type Composition,
  clipEnd,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { type Change, changeBetween, changed, mapParts } from './changes'

export const ROUNDING = 1e-6

/** Where what lies at a time over a picture of the film, or behind it, goes with another version of that. */
export function timeOver(picture: TimelineClip, now: TimelineClip, time: number): number {
  const behind = Math.max(0, time - clipEnd(picture))
  return Math.max(now.start, wayTo(picture, now)(time - behind)) + behind
}

/** Finds where what was drawn over the clips of one version lies with those of another; nowhere without them. */
export function timesIn(other: Composition, film: Composition, track: TimelineTrack) {
  const [row, rowNow] = [film, other].map((one) => inTimeOrder(volumeLeader(one, track)?.clips ?? []))
  const places = byId(rowNow)
  return (time: number): number | undefined => {
    const under = row!.findLast(({ start }) => start <= time + ROUNDING)
    if (!under) return time
    const whole = places.get(under.id)
    if (whole?.duration === under.duration) return timeOver(under, whole, time)
    const same = rowNow!.filter(({ id }) => id === under.id || areOfOneClip(id, under.id))
    const now = same.findLast((clip) => clip.start <= wayTo(under, clip)(time) + ROUNDING) ?? same[0]
    return now && timeOver(under, now, time)
  }
}

/** The drawn volumes of a track as they go with its clips from one version of a composition to another. */
function curvesBetween(from: Composition, to: Composition): TimelineTrack[] {
  const drawn = byId(from.tracks)
  const tracks = to.tracks.map((track) => ({
    ...track,
    automationKeyframes: (drawn.get(track.id) ?? track).automationKeyframes,
  }))
  return volumesAlong(from, { tracks }).tracks
}

/** Likewise, with what was drawn between two other versions of the composition. */
function curvesWithDrawn(from: Composition, to: Composition, was: Composition, is: Composition) {
  const versions = [curvesBetween(was, is), is.tracks].map(byId)
  return curvesBetween(from, to).map((track) => {
    const drawn = versions.map((tracks) => tracks.get(track.id)?.automationKeyframes ?? {})
    if (!changeBetween(drawn[0], drawn[1])) return track
    const { automationKeyframes: curves = {} } = track
    const timeIn = timesIn(to, is, track)
    const [before, after] = drawn.map((all) =>
      mapValues(all, (points, param) =>
        points.flatMap((point) => {
          const time = timeIn(point.time)
          if (time === undefined) return []
          const known = curves[param]?.find((other) => isSameTime(other.time, time))
          return { ...point, time: known?.time ?? time }
        }),
      ),
    )
    return { ...track, automationKeyframes: changed(curves, changeBetween(before, after) ?? {}, after) }
  })
}

/** What somebody else has drawn or moved along with the film lies beside the clips of the past there, too. */
export const curvesOfPast =
  (before: readonly Composition[], after: readonly Composition[]) =>
  (past: readonly Composition[], next: readonly Composition[]): Composition[] =>
    next.map((composition) => {
      const [was, is, old] = [before, after, past].map((all) => all.find(({ id }) => id === composition.id))
      return was && is && old
        ? { ...composition, tracks: curvesWithDrawn(old, composition, was, is) }
        : composition
    })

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
  const film = then.tracks.find(isMainTrack)
  const timeIn = film && timesIn(now, then, film)
  const marked = mapParts(placed, ['markers', '*'], (change, id) => {
    const marker = change.to as { time: number } | undefined
    if (marker) return { to: { ...marker, time: timeIn?.(marker.time) ?? marker.time } }
    const [time, was, is] = [change.inside?.time?.to, wasAt!.get(id)?.time, isAt!.get(id)?.time]
    if (typeof time !== 'number' || was === undefined || is === undefined) return change
    return { ...change, inside: { ...change.inside, time: { to: Math.max(0, time + is - was) } } }
  })
  if (!marked) return marked
  let curves: ReturnType<typeof curvesWithDrawn> | undefined
  return mapParts(marked, ['tracks', '*'], (change, id) => {
    if (!change.inside?.automationKeyframes) return change
    curves ??= curvesWithDrawn(now, changed(now, marked), then, changed(then, edit))
    const drawn = curves.find((track) => track.id === id)?.automationKeyframes
    return drawn ? { ...change, inside: { ...change.inside, automationKeyframes: { to: drawn } } } : change
  })
}
