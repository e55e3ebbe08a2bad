import { isRecord, recordIn } from '@/common/basics'
import { multicamAngles } from './composition'
import { inEachTimeline } from './eachClip'
import type { TimelineTrack } from './track'
import { isDrawn } from './trackKinds'

/** Solo once took the other pictures out of a film, too; what it hid stays hidden. */
export function soloAsSeen(file: Readonly<Record<string, unknown>>) {
  const controls = recordIn(file.trackControls)
  const isAlone = ({ id, solo }: TimelineTrack) =>
    Boolean(solo || (isRecord(controls[id]) && controls[id].solo))
  return inEachTimeline((owner) => {
    const tracks = [owner.tracks].flat().filter(isRecord) as unknown as TimelineTrack[]
    // Where only sounds were chosen, the whole film was black, which nobody meant.
    if (!tracks.some((track) => isDrawn(track) && isAlone(track))) return owner
    const seen = tracks.map((track) =>
      isDrawn(track) && !isAlone(track) ? { ...track, hidden: true } : track,
    )
    return { ...owner, tracks: seen }
  })(file)
}

/** Beside what was cut of upright cameras the wide ones below it were seen. */
export const camerasBelowCut = inEachTimeline((owner) => {
  const tracks = [owner.tracks].flat().filter(Boolean) as TimelineTrack[]
  if (!tracks.some((track) => track.isMulticamOutput)) return owner
  const cameras = new Set(multicamAngles(tracks))
  return { ...owner, tracks: tracks.map((one) => (cameras.has(one) ? { ...one, hidden: true } : one)) }
})
