import { type EditorAction, piecesOf } from '@/common/editing'
import {
  clipEnd,
  type Keyframe,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { clipSourceRate, sourceTimeAt } from '@/common/timeline'

interface HeardPart {
  /** Seconds of the clip that moves. */
  from: number
  length: number
  /** Second of the medium that is heard at `from`, and how many of its seconds pass in one. */
  source: number
  rate: number
}

/** What the timeline plays of a medium while a clip is seen; of one that it doesn't play there, the beginning. */
export function heardParts(
  tracks: readonly TimelineTrack[],
  media: Pick<MediaItem, 'id' | 'duration'>,
  { start, duration }: Pick<TimelineClip, 'start' | 'duration'>,
): HeardPart[] {
  const parts = tracks
    .flatMap(({ clips }) => clips)
    .filter(({ mediaId }) => mediaId === media.id)
    .flatMap((clip): HeardPart[] => {
      const from = Math.max(start, clip.start)
      const length = Math.min(start + duration, clipEnd(clip)) - from
      const elapsed = from - clip.start
      const rate = length > 0 ? clipSourceRate(clip, elapsed, media) : 0
      return rate > 0
        ? [{ from: from - start, length, source: sourceTimeAt(clip, elapsed, media.duration), rate }]
        : []
    })
  return parts.length ? parts : [{ from: 0, length: duration, source: 0, rate: 1 }]
}

/** Lets a clip move with what was heard, also when it was cut or trimmed while that was measured. */
export const moveWithSound = (
  tracks: readonly TimelineTrack[],
  was: TimelineClip,
  property: string,
  keyframes: readonly Keyframe<number>[],
): EditorAction[] =>
  piecesOf(tracks, was.id).map(({ id: clipId, start, duration }) => {
    // One that is as long as before was moved at most.
    const later = duration === was.duration ? 0 : start - was.start
    const moved = keyframes.map((keyframe) => ({ ...keyframe, time: keyframe.time - later }))
    return { type: 'AUDIO_TO_KEYFRAMES', payload: { clipId, property, keyframes: moved } }
  })
