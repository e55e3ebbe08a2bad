import { clipEnd, type TimelineTrack } from '@/common/project'
import { keyTimes } from '@/ui/editor/commands'

const CATCH_PX = 8
const HOLD_FACTOR = 1.5

/** The nearest point within `reach`; of equally near ones the first. */
function nearestPoint(points: readonly number[], time: number, reach: number): number | null {
  let nearest: number | null = null
  let distance = reach
  for (const point of points) {
    const away = Math.abs(point - time)
    if (away < distance) {
      nearest = point
      distance = away
    }
  }
  return nearest
}

/** Catches a dragged time at a snap point within 8 pixels and holds it there until it is 12 pixels away. */
export class SnapHold {
  private held: number | null = null

  release() {
    this.held = null
  }

  snap(time: number, points: readonly number[], pxPerSec: number): number | null {
    const reach = CATCH_PX / pxPerSec
    if (this.held !== null && Math.abs(time - this.held) < reach * HOLD_FACTOR) return this.held
    this.held = nearestPoint(points, time, reach)
    return this.held
  }
}

export function clipEdgeTimes(tracks: TimelineTrack[], except?: ReadonlySet<string>): number[] {
  const times: number[] = []
  for (const track of tracks) {
    for (const clip of track.clips) {
      if (!except?.has(clip.id)) times.push(clip.start, clipEnd(clip))
    }
  }
  return times
}

export const keyframeTimes = (tracks: readonly TimelineTrack[]): number[] =>
  tracks.flatMap(({ clips }) => clips.flatMap(keyTimes))
