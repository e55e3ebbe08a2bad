import type { TimelineTrack, TrackControls } from '@/common/project'
import { ROW_HEIGHT } from '../geometry'

export const AUTOMATION_HEIGHT = 40

export function rowTops(rows: readonly TimelineTrack[], controls: TrackControls): number[] {
  let top = 0
  return rows.map((track) => {
    const own = top
    const lanes = controls[track.id]?.automationLanes ?? []
    top += lanes.reduce((height, lane) => height + (lane.height || AUTOMATION_HEIGHT), ROW_HEIGHT)
    return own
  })
}
