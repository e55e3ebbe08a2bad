import type { TimelineTrack } from './track'

export const MAIN_COMPOSITION_ID = 'comp-main'

export interface Composition {
  id: string
  name: string
  tracks: TimelineTrack[]
  duration: number
  resolution: { width: number; height: number }
  frameRate: number
  backgroundColor: string
  isMulticam?: boolean
}

/** The camera tracks of a multicam sequence, angle 1 first. */
export const multicamAngles = (tracks: TimelineTrack[]) =>
  tracks.filter((track) => track.type === 'video' && !track.isMulticamOutput)
