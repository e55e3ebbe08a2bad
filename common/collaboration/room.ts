import { type Composition, clipEnd, isMainTrack, type TimelineClip } from '@/common/project'

const ROUNDING = 1e-6

const touch = (one: TimelineClip, other: TimelineClip) =>
  one.start < clipEnd(other) - ROUNDING && other.start < clipEnd(one) - ROUNDING

/** Lays some clips behind the film where they would cover it, with all that was made over and under them. */
function behind(
  composition: Composition,
  isMoved: (id: string) => boolean,
  isLater: (id: string) => boolean,
) {
  const main = composition.tracks.find(isMainTrack)?.clips.filter(({ id }) => !isLater(id)) ?? []
  const film = main.filter(({ id }) => !isMoved(id))
  const covering = main.filter((clip) => isMoved(clip.id) && film.some((other) => touch(clip, other)))
  if (covering.length === 0) return composition
  const from = Math.min(...covering.map(({ start }) => start))
  const by = Math.max(...film.map(clipEnd)) - from
  const moved = (clip: TimelineClip) =>
    isMoved(clip.id) && clip.start >= from - ROUNDING ? { ...clip, start: clip.start + by } : clip
  return {
    ...composition,
    tracks: composition.tracks.map((track) => ({ ...track, clips: track.clips.map(moved) })),
  }
}

const clipsOf = (compositions: readonly Composition[]) =>
  compositions.flatMap(({ tracks }) => tracks.flatMap(({ clips }) => clips))
const idsOf = (compositions: readonly Composition[] = []) =>
  new Set(clipsOf(compositions).map(({ id }) => id))

/**
 * Several people who lengthen a film at the same time, or without a connection, put their clips in the same place: the
 * own ones come last. Without this they would hide each other.
 */
export function withRoomForAll(
  compositions: readonly Composition[],
  common: readonly Composition[] | undefined,
  before: readonly Composition[] | undefined,
  isHeld: (id: string) => boolean,
): Composition[] {
  const [known, shared] = [idsOf(before), idsOf(common)]
  const isOwn = (id: string) => !shared.has(id)
  const isTheirs = (id: string) => shared.has(id) && !known.has(id) && !isHeld(id)
  return compositions.map((composition) => behind(behind(composition, isTheirs, isOwn), isOwn, () => false))
}

/** What a step that is taken back or done anew brings to its old place can lie where others have put theirs since. */
export function withRoomForStep(
  compositions: readonly Composition[],
  before: readonly Composition[] = [],
): Composition[] {
  const places = new Map(clipsOf(before).map(({ id, start, duration }) => [id, `${start} ${duration}`]))
  const still = new Set(
    clipsOf(compositions).flatMap(({ id, start, duration }) =>
      places.get(id) === `${start} ${duration}` ? [id] : [],
    ),
  )
  return compositions.map((composition) =>
    behind(
      composition,
      (id) => still.has(id),
      () => false,
    ),
  )
}
