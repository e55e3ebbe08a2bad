import type { ClipType, TimelineTrack, TrackType } from '@/common/project'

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

type TrackCategory = Extract<TrackType, 'video' | 'audio' | 'text' | 'sticker'>

export function trackCategory(type: ClipType): TrackCategory {
  return type === 'audio' || type === 'text' || type === 'sticker' ? type : 'video'
}

/** The lane of the main sound shows the sound of the videos and takes no clips of its own. */
const takes = (track: TimelineTrack, category: TrackCategory) =>
  track.type === category && !track.isMainAudioTrack && !track.locked

/** Places where a moved clip can land. `lanes` are those on screen, from the top. */
export function magneticTargets(
  lanes: readonly Lane[],
  tracks: readonly TimelineTrack[],
  category: TrackCategory,
  ownTrackId: string,
): MagneticTarget[] {
  const first = lanes[0]
  const last = lanes.at(-1)
  if (!first || !last) return []
  const indexOf = (lane: Lane) => tracks.findIndex((track) => track.id === lane.track.id)
  const targets: MagneticTarget[] = []
  lanes.forEach((lane, i) => {
    // A clip may lie on a track of another kind; moving it sideways must not take it off.
    if (lane.track.id === ownTrackId || takes(lane.track, category)) {
      targets.push({ type: 'track', trackId: lane.track.id, snapY: (lane.top + lane.bottom) / 2 })
    }
    const next = lanes[i + 1]
    if (next) {
      targets.push({ type: 'insert', insertIndex: indexOf(lane) + 1, snapY: (lane.bottom + next.top) / 2 })
    }
  })
  targets.push({ type: 'insert', insertIndex: indexOf(first), snapY: first.top - OUTSIDE })
  targets.push({ type: 'insert', insertIndex: indexOf(last) + 1, snapY: last.bottom + OUTSIDE })
  return targets
}

/** The nearest target; the previous one stays until another is clearly nearer. */
export function pickTarget(
  targets: readonly MagneticTarget[],
  y: number,
  previous: MagneticTarget | null,
): MagneticTarget | null {
  const away = (target: MagneticTarget) => Math.abs(y - target.snapY)
  let nearest: MagneticTarget | null = null
  for (const target of targets) if (!nearest || away(target) < away(nearest)) nearest = target
  if (!nearest || !previous || nearest === previous) return nearest
  return away(previous) - away(nearest) > HYSTERESIS ? nearest : previous
}
