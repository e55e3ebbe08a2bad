import {
  CLIP_KINDS,
  type ClipType,
  holdsLooks,
  holdsSounds,
  isMainTrack,
  type TimelineTrack,
  type TrackType,
} from '@/common/project'

/** How much nearer another place must be than the last one to take over. */
const HYSTERESIS = 10
const OUTSIDE = 20

export interface Lane {
  track: TimelineTrack
  top: number
  bottom: number
}

export type MagneticTarget =
  | { type: 'track'; trackId: string; snapY: number }
  /** A new track would go to this position of the track list. */
  | { type: 'insert'; insertIndex: number; snapY: number }

export const trackCategory = (type: ClipType): TrackType => CLIP_KINDS[type].track

/** Tracks that were only made for their clips go with the last one that is moved to a new track. */
export const isGoneWhenEmpty = (track: TimelineTrack) =>
  !isMainTrack(track) && !track.isMainAudioTrack && !track.isMulticamOutput

/** The lane of the main sound shows the sound of the videos and takes no clips of its own. */
const takes = (track: TimelineTrack, category: TrackType) =>
  (track.type === category || (holdsLooks(track) && holdsLooks({ type: category }))) &&
  !track.isMainAudioTrack &&
  !track.locked

const isOfKind = (lane: Lane | undefined, category: TrackType) =>
  lane !== undefined && holdsSounds(lane.track) === holdsSounds({ type: category })

/** Places where a moved clip can land. `lanes` are those on screen, from the top. */
export function magneticTargets(
  lanes: readonly Lane[],
  tracks: readonly TimelineTrack[],
  category: TrackType,
  { id: ownTrackId, isEmptied = false }: { id: string; isEmptied?: boolean },
): MagneticTarget[] {
  const first = lanes[0]
  const last = lanes.at(-1)
  if (!first || !last) return []
  const indexOf = (lane: Lane) => tracks.findIndex((track) => track.id === lane.track.id)
  const targets: MagneticTarget[] = []
  const insert = (above: Lane | undefined, below: Lane | undefined, snapY: number) => {
    // Sounds lie below the pictures, and no picture among them.
    if (!isOfKind(above, category) && !isOfKind(below, category)) return
    // Beside its own track a new one would be the same once that is empty.
    if (isEmptied && [above, below].some((lane) => lane?.track.id === ownTrackId)) return
    targets.push({ type: 'insert', insertIndex: above ? indexOf(above) + 1 : indexOf(first), snapY })
  }
  lanes.forEach((lane, i) => {
    // A clip may lie on a track of another kind; moving it sideways must not take it off.
    if (lane.track.id === ownTrackId || takes(lane.track, category)) {
      targets.push({ type: 'track', trackId: lane.track.id, snapY: (lane.top + lane.bottom) / 2 })
    }
    const next = lanes[i + 1]
    if (next) insert(lane, next, (lane.bottom + next.top) / 2)
  })
  insert(undefined, first, first.top - OUTSIDE)
  insert(last, undefined, last.bottom + OUTSIDE)
  return targets
}

/** The nearest target; the previous one stays until another is clearly nearer. */
export function pickTarget(targets: readonly MagneticTarget[], y: number, previous: MagneticTarget | null) {
  const away = (target: MagneticTarget) => Math.abs(y - target.snapY)
  let nearest: MagneticTarget | null = null
  for (const target of targets) if (!nearest || away(target) < away(nearest)) nearest = target
  if (!nearest || !previous || nearest === previous) return nearest
  return away(previous) - away(nearest) > HYSTERESIS ? nearest : previous
}
