import { endOfPictures, pieceOf } from '@/common/editing'
import {
  areOfOneClip,
  clipEnd,
  clipsById,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  SAME_TIME_S,
  SHORTEST_CLIP_S,
  sharedTime,
  type TimelineClip,
  wholesOf,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { paceOf } from './clips'
import { clipsOf, type Timeline } from './flatten'

type Films = Record<'before' | 'after' | 'current', Timeline>

const PICTURES: ReadonlySet<TimelineClip['type']> = new Set(['video', 'image', 'precomp', '3dModel'])

/** What people have added since a turn, as it lies now. */
function addedSince({ before, after, current }: Films): TimelineClip[] {
  const known = new Set([...clipsOf(before), ...clipsOf(after)].map(({ id }) => id))
  return clipsOf(current).filter(({ id }) => !wholesOf(id).some((whole) => known.has(whole)))
}

/** Whether a picture shows the same of its source for as long as it did. */
const isAsLong = (one: TimelineClip, other: TimelineClip) =>
  isSameTime(one.duration, other.duration) &&
  isSameTime(sourceRangeOf(one).in, sourceRangeOf(other).in) &&
  isSameTime(paceOf(one), paceOf(other))

/** Clips of a turn that can't go back alone: a sound was made for one as it is now, or a film lies where one was. */
export function builtOn(states: Films, timeline: Timeline): string[] {
  const added = addedSince(states)
  if (added.length === 0) return []
  const [old, made, here] = [states.before, states.after, states.current].map(({ tracks }) =>
    clipsById(tracks),
  )
  const pairs = (states.current.linkedPairs ?? []) as { audioClipId: string; videoClipId: string }[]
  const isVoiced = (picture: TimelineClip) =>
    pairs.some(
      ({ audioClipId, videoClipId }) =>
        videoClipId === picture.id && added.some(({ id }) => id === audioClipId),
    )
  const films = added.filter(({ type }) => PICTURES.has(type))
  const others = clipsOf(states.current).filter((clip) => PICTURES.has(clip.type) && !films.includes(clip))
  // They were put where nothing was to be seen.
  const inPlace = films.filter((film) => others.every((other) => sharedTime(film, other) <= SAME_TIME_S))
  const isReplaced = (clip: TimelineClip) =>
    inPlace.reduce((sum, film) => sum + Math.max(0, sharedTime(film, clip)), 0) > clip.duration / 2
  return clipsOf(timeline).flatMap((clip) => {
    const now = here!.get(clip.id)
    const then = made!.get(clip.id)
    const isMadeFor = () => isVoiced(now!) || (then !== undefined && then.mediaId !== now!.mediaId)
    if (now) return !isAsLong(now, clip) && isMadeFor() ? [clip.id] : []
    return old!.has(clip.id) && !then && PICTURES.has(clip.type) && isReplaced(clip) ? [clip.id] : []
  })
}

/** What people have laid over pictures goes with these, and music ends where the film does by now. */
export function withoutOrphans(states: Films, timeline: Timeline) {
  const [ended, ends] = [states.current, timeline].map(({ tracks }) => endOfPictures({ tracks })) as [
    number,
    number,
  ]
  const left = clipsOf(timeline)
  const ids = new Set(left.map(({ id }) => id))
  const pictures = inTimeOrder(states.current.tracks.find(isMainTrack)?.clips ?? [])
  let at = 0
  const added = new Map(
    inTimeOrder(addedSince(states)).map((now) => {
      while (pictures[at + 1] && pictures[at + 1]!.start < now.start + SAME_TIME_S) at++
      const below = pictures[at]
      const isOver = below && sharedTime(below, now) > now.duration - SAME_TIME_S
      return [now.id, { now, below: isOver ? below : undefined }]
    }),
  )
  // What goes along, or only up to the end of the film.
  const gone: string[] = []
  const place = (clip: TimelineClip): TimelineClip[] => {
    const one = added.get(clip.id)
    if (!one) return [clip]
    const { now, below } = one
    const isOrphan =
      below !== undefined && !ids.has(below.id) && !left.some(({ id }) => areOfOneClip(id, below.id))
    const isTooLong = clipEnd(now) < ended + SAME_TIME_S && clipEnd(clip) > ends + SAME_TIME_S
    if (!isOrphan && !isTooLong) return [clip]
    gone.push(clip.id)
    const length = ends - clip.start
    return isOrphan || length < SHORTEST_CLIP_S ? [] : [pieceOf(clip, 0, length, clip.id)]
  }
  const tracks = timeline.tracks.map((track) =>
    isMainTrack(track) ? track : { ...track, clips: track.clips.flatMap(place) },
  )
  return { timeline: gone.length > 0 ? { ...timeline, tracks } : timeline, gone }
}
