import { clipCarriesAudio } from '@/common/audio'
import { generateId } from '@/common/basics'
import { clipEnd, dropFields, type MediaItem, TIED_FIELDS, type TimelineClip } from '@/common/project'
import { pieceOf } from './cut'
import { linkedAudioClipFor } from './sound'

/** In shorter ones a device began its next file. */
const PAUSE_S = 0.5

type Pause = [from: number, to: number]

const without = (pauses: readonly Pause[], clips: readonly TimelineClip[]) =>
  clips.reduce(
    (rest, clip) =>
      rest
        .flatMap(([from, to]): Pause[] => [
          [from, Math.min(to, clip.start)],
          [Math.max(from, clipEnd(clip)), to],
        ])
        .filter(([from, to]) => to - from > PAUSE_S),
    pauses,
  )

/** Before a recorder is switched on and after its battery is empty, the first camera that runs is heard. */
export function camerasInPauses(
  end: number,
  recorded: readonly TimelineClip[],
  cameras: readonly TimelineClip[],
  media: readonly MediaItem[],
): TimelineClip[] {
  let pauses = without([[0, end]], recorded)
  return cameras.flatMap((camera) => {
    const medium = media.find(({ id }) => id === camera.mediaId)
    if (!clipCarriesAudio(camera, medium)) return []
    const heard = pauses.flatMap(([from, to]) => {
      const begin = Math.max(0, from - camera.start)
      const last = Math.min(camera.duration, to - camera.start)
      if (last - begin <= PAUSE_S) return []
      const piece = pieceOf(camera, begin, last, generateId('angle'))
      return [dropFields(linkedAudioClipFor(piece), TIED_FIELDS)]
    })
    pauses = without(pauses, heard)
    return heard
  })
}
