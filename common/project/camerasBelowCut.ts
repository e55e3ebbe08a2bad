import { multicamAngles } from './composition'
import { inEachTimeline } from './eachClip'
import type { TimelineTrack } from './track'

/** Beside what was cut of upright cameras the wide ones below it were seen. */
export const camerasBelowCut = inEachTimeline((owner) => {
  const tracks = [owner.tracks].flat().filter(Boolean) as TimelineTrack[]
  if (!tracks.some((track) => track.isMulticamOutput)) return owner
  const cameras = new Set(multicamAngles(tracks))
  return { ...owner, tracks: tracks.map((one) => (cameras.has(one) ? { ...one, hidden: true } : one)) }
})
