import { isRecord } from '@/common/basics'
import { inEachTimeline } from './eachClip'
import type { TimelineTrack } from './track'
import { isDrawn } from './trackKinds'

/** Solo once took the other pictures out of a film, too; what it hid stays hidden. */
export function soloAsSeen(file: Readonly<Record<string, unknown>>) {
  const controls = isRecord(file.trackControls) ? file.trackControls : {}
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
